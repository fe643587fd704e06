/* Data fitting: splines through values at given sites.

   1. wex_df_kernel_dNewTask1D describes the sites and the values of one or more functions.
   2. wex_df_kernel_dEditPPSpline1D says which spline to build and where its coefficients go.
   3. A construction, such as wex_df_kernel_dDFNaturalCubicSpline1D, computes the coefficients.
   4. Interpolation, integration and search use the task as often as needed.
   5. wex_df_kernel_DeleteTask releases the task. The arrays stay the caller's all the time.

   Names with a d before the operation work in double precision, those with an s in single precision. Every function
   returns 0 or a negative DFStatus. The spline on the cell from site i to site i + 1 is
   c[0] + c[1] t + c[2] t^2 + ..., t being the distance from site i. */
#ifndef WEX_DF_H
#define WEX_DF_H
#include <stdint.h>
#include <wex/threads.h>

#ifdef __cplusplus
extern "C" {
#endif

#pragma GCC visibility push(default)

typedef struct DFTask DFTask;

typedef enum DFStatus {
    DF_OK = 0,
    DF_NULL_TASK = -1000,
    DF_NO_MEMORY = -1001,
    DF_BAD_METHOD = -1002, /* not one that the operation knows, or a spline type that it does not build */
    DF_BAD_NX = -1004,     /* too few sites */
    DF_BAD_X = -1005,      /* no sites */
    DF_BAD_XHINT = -1006,
    DF_BAD_NY = -1007,
    DF_BAD_Y = -1008, /* no values, or none for one of the functions */
    DF_BAD_YHINT = -1009,
    DF_BAD_ORDER = -1010,
    DF_BAD_TYPE = -1011,
    DF_BAD_IC_TYPE = -1012,
    DF_BAD_IC = -1013,
    DF_BAD_BC_TYPE = -1014,
    DF_BAD_BC = -1015,
    DF_BAD_COEFFICIENTS = -1016, /* no room for coefficients, or none for one of the functions */
    DF_BAD_COEFFICIENT_HINT = -1017,
    DF_BAD_PERIODIC_VALUES = -1018, /* the first and the last value of a periodic function differ */
    DF_BAD_ID = -1019,
    DF_BAD_INDEX = -1020,
    DF_NOT_A_SITE = -1022, /* look-up of a value where there is no site */
    DF_BAD_LOOKUP_ORDERS = -1024,
    DF_LOOKUP_WITHOUT_VALUE = -1025,
    DF_BAD_PEAK = -1026,
    DF_BAD_RESULT_HINT = -1028,
    DF_BAD_INTEGRAL_HINT = -1034,
    DF_BAD_CHECK_FLAG = -1036,
    DF_NO_RESULT = -1037, /* a query without a place for its answer */
    DF_SOLVER_FAILED = -1500
} DFStatus;

/* ---- Hints: how data are stored ---- */

enum {
    DF_NO_HINT = 0,
    /* Sites (xhint): */
    DF_NON_UNIFORM_PARTITION = 1,
    DF_QUASI_UNIFORM_PARTITION = 2, /* nearly evenly spaced: searched accordingly */
    DF_UNIFORM_PARTITION = 4,       /* evenly spaced: x holds the first and the last site only */
    /* Values (yhint) and coefficients: */
    DF_VALUES_BY_FUNCTION = 16, /* all of the first function, then all of the second, ...; also the default */
    DF_VALUES_BY_SITE = 32,     /* of all functions at the first site, then at the second, ... */
    DF_VALUES_APART = 128       /* each function has an array of its own, set with EditIdxPtr */
};

/* ---- Splines ---- */

/* Conditions at the two ends (bc_type) of a cubic spline. bc[0] belongs to the left end, bc[1] to the right one. */
enum {
    DF_BC_NONE = 0,       /* Akima splines only */
    DF_BC_NOT_A_KNOT = 1, /* the first two cells share one cubic, and so do the last two */
    DF_BC_FREE_END = 2,   /* second derivatives are 0 */
    DF_BC_FIRST_LEFT = 4, /* these four are added up in pairs: a left one and a right one */
    DF_BC_FIRST_RIGHT = 8,
    DF_BC_SECOND_LEFT = 16,
    DF_BC_SECOND_RIGHT = 32,
    DF_BC_PERIODIC = 64,
    DF_BC_MIDPOINT_VALUE = 128 /* of a default quadratic spline: bc[0] is its value in the middle of the first cell */
};

/* Internal conditions (ic_type) of a quadratic spline with knots (type 1): where its pieces meet. */
enum {
    DF_IC_KNOTS = 8, /* ic lists nx + 1 knots, the first and the last site included; without ic they lie halfway */
    DF_IC_UNIFORM_KNOTS = 12 /* ic holds the first and the last inner knot, the others are evenly spaced between them */
};

/* ---- The task ---- */

/* y may be null when ny is 0. int_width is 1 when the caller's integer results have 64 bits, 0 for 32. */
int32_t wex_df_kernel_dNewTask1D(DFTask** task, int64_t nx, const double* x, int64_t xhint, int64_t ny, const double* y,
                                 int64_t yhint, uint32_t int_width);
int32_t wex_df_kernel_sNewTask1D(DFTask** task, int64_t nx, const float* x, int64_t xhint, int64_t ny, const float* y,
                                 int64_t yhint, uint32_t int_width);
/* Releases the task and sets the caller's pointer to null. */
int32_t wex_df_kernel_DeleteTask(DFTask** task);

/* Everything that a construction needs beside sites and values. `order` is the number of coefficients a cell: 2 for
   linear, 3 for quadratic, 4 for cubic splines. `type` is 0, or 1 for a quadratic spline with knots. For each function
   the coefficients take (nx - 1) order elements (nx order for type 1), one function after the other. */
int32_t wex_df_kernel_dEditPPSpline1D(DFTask* task, int64_t order, int64_t type, int64_t bc_type, const double* bc,
                                      int64_t ic_type, const double* ic, double* coefficients,
                                      int64_t coefficient_hint);
int32_t wex_df_kernel_sEditPPSpline1D(DFTask* task, int64_t order, int64_t type, int64_t bc_type, const float* bc,
                                      int64_t ic_type, const float* ic, float* coefficients, int64_t coefficient_hint);

/* Single parameters: change and read them by their number. */
typedef enum DFParameter {
    /* Pointers. With an index, Y and COEFFICIENTS are those of one function. */
    DF_X = 1,
    DF_Y = 2,
    DF_IC = 3,
    DF_BC = 4,
    DF_COEFFICIENTS = 5,
    /* Integers. */
    DF_NX = 14,
    DF_XHINT = 15,
    DF_NY = 16,
    DF_YHINT = 17,
    DF_ORDER = 18,
    DF_TYPE = 19,
    DF_IC_TYPE = 20,
    DF_BC_TYPE = 21,
    DF_COEFFICIENT_HINT = 22,
    DF_CHECK_FLAG = 23
} DFParameter;

int32_t wex_df_kernel_dEditPtr(DFTask* task, int64_t id, void* pointer);
int32_t wex_df_kernel_sEditPtr(DFTask* task, int64_t id, void* pointer);
int32_t wex_df_kernel_dEditIdxPtr(DFTask* task, int64_t id, int64_t index, void* pointer);
int32_t wex_df_kernel_sEditIdxPtr(DFTask* task, int64_t id, int64_t index, void* pointer);
int32_t wex_df_kernel_iEditVal(DFTask* task, int64_t id, int64_t value);
int32_t wex_df_kernel_dQueryPtr(DFTask* task, int64_t id, void** result);
int32_t wex_df_kernel_sQueryPtr(DFTask* task, int64_t id, void** result);
int32_t wex_df_kernel_dQueryIdxPtr(DFTask* task, int64_t id, int64_t index, void** result);
int32_t wex_df_kernel_sQueryIdxPtr(DFTask* task, int64_t id, int64_t index, void** result);
/* The result is an int32_t or an int64_t, as the task was created. */
int32_t wex_df_kernel_iQueryVal(DFTask* task, int64_t id, void* result);

/* ---- Constructions ---- */

/* Each writes the coefficients of every function of the task. `method` is 0. `services` may be null. */
#define DF_CONSTRUCTION(NAME)                                                          \
    int32_t wex_df_kernel_dDF##NAME##1D(DFTask * task, int64_t unread, int64_t method, \
                                        const ThreadServices* services);               \
    int32_t wex_df_kernel_sDF##NAME##1D(DFTask * task, int64_t unread, int64_t method, const ThreadServices* services);
DF_CONSTRUCTION(LinearSpline)
DF_CONSTRUCTION(QuadraticSpline)    /* type 0 or, with knots, type 1 */
DF_CONSTRUCTION(DefaultCubicSpline) /* ic holds the second derivatives at the inner sites */
DF_CONSTRUCTION(NaturalCubicSpline) /* twice continuously differentiable */
DF_CONSTRUCTION(AkimaCubicSpline)   /* little overshoot beside outliers */
DF_CONSTRUCTION(BesselCubicSpline)  /* slopes of the parabolas through three neighbours */
DF_CONSTRUCTION(HermiteCubicSpline) /* ic holds the first derivatives at the inner sites */
DF_CONSTRUCTION(HymanCubicSpline)   /* monotone where the values are */
#undef DF_CONSTRUCTION

/* ---- Cell search ---- */

/* One entry of the table that the hybrid search starts from. Bucket k covers the sites s with
   trunc(scale (s - x[0])) = k; their cells begin between the sites `low` and `high`. */
typedef struct DFSearchBucket {
    int64_t low, high;
} DFSearchBucket;

#pragma GCC visibility pop

#ifdef __cplusplus
}
#endif
#endif
