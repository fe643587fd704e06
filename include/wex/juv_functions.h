/* The functions of vector mathematics, one line each. juv.h turns the list into declarations; whoever else includes it
   defines JUV_FUNCTION(F, T, LA, EP, SHAPE) first, where F is the name with its type letter, T the element type, LA and
   EP the suffixes of the less accurate entries, and SHAPE one of the parameter lists that juv.h defines.

   REAL functions exist for s and d, COMPLEX ones for c and z, ALL for the four types. */

#define JUV_REAL(NAME, SHAPE)                   \
    JUV_FUNCTION(s##NAME, float, 21, 11, SHAPE) \
    JUV_FUNCTION(d##NAME, double, 50, 26, SHAPE)
#define JUV_COMPLEX(NAME, SHAPE)                          \
    JUV_FUNCTION(c##NAME, JuvComplexFloat, 21, 11, SHAPE) \
    JUV_FUNCTION(z##NAME, JuvComplexDouble, 50, 26, SHAPE)
#define JUV_ALL(NAME, SHAPE) JUV_REAL(NAME, SHAPE) JUV_COMPLEX(NAME, SHAPE)

/* clang-format off: comments in one column, whatever is added */

/* Arithmetic */
JUV_REAL(Add, BINARY)                   /* a + b */
JUV_REAL(Sub, BINARY)                   /* a - b */
JUV_REAL(Mul, BINARY)                   /* a b */
JUV_REAL(Div, BINARY)                   /* a / b */
JUV_REAL(Sqr, UNARY)                    /* a^2 */
JUV_REAL(Abs, UNARY)                    /* |a| */
JUV_REAL(Inv, UNARY)                    /* 1 / a */

/* Rounding to whole numbers */
JUV_REAL(Ceil, UNARY)                   /* up */
JUV_REAL(Floor, UNARY)                  /* down */
JUV_REAL(Trunc, UNARY)                  /* towards zero */
JUV_REAL(Round, UNARY)                  /* to nearest, halves away from zero */
JUV_REAL(Rint, UNARY)                   /* to nearest, halves to even; a rounded result raises the inexact flag */
JUV_REAL(NearbyInt, UNARY)              /* the same without the flag */
JUV_REAL(Frac, UNARY)                   /* the fraction, with the sign of a */
JUV_REAL(Modf, TWO_RESULTS)             /* r1 the whole part, r2 the fraction */

/* Roots and fixed powers */
JUV_REAL(Sqrt, UNARY)                   /* a^(1/2) */
JUV_REAL(InvSqrt, UNARY)                /* a^(-1/2) */
JUV_REAL(Cbrt, UNARY)                   /* a^(1/3), negative for negative a */
JUV_REAL(InvCbrt, UNARY)                /* a^(-1/3), likewise */
JUV_REAL(Pow2o3, UNARY)                 /* a^(2/3), positive also for negative a */
JUV_REAL(Pow3o2, UNARY)                 /* a^(3/2) */
JUV_REAL(Hypot, BINARY)                 /* (a^2 + b^2)^(1/2), right also where the squares overflow */

/* clang-format on */

#undef JUV_REAL
#undef JUV_COMPLEX
#undef JUV_ALL
