/* The fields of a statistics task, one line each. zeb_ss.h turns the list into identifiers and statuses; whoever else
   includes it defines the three macros first:

     ZEB_SS_NUMBERS(NAME, ID, STATUS)    floats or doubles of the caller's, set with __zeb[sd]SSEditTask
     ZEB_SS_INTEGERS(NAME, ID, STATUS)   integers of the caller's, set with __zebiSSEditTask
     ZEB_SS_STORAGE(NAME, ID)            an integer that tells how a matrix is stored; its status is ZEB_SS_NO_STORAGE

   -STATUS says that the field is missing, or that its value cannot be used. p is the number of variables, n that of
   observations. Arrays have p elements unless the line says otherwise, matrices of covariance and correlation p x p, or
   p (p + 1) / 2 when they are stored as a triangle. */

/* Comments in one column, whatever is added: */
/* clang-format off */

/* The data */
ZEB_SS_INTEGERS(P, 1, 4001)                    /* p */
ZEB_SS_INTEGERS(N, 2, 4002)                    /* n */
ZEB_SS_NUMBERS(X, 3, 4032)                     /* the observations, n p numbers */
ZEB_SS_STORAGE(X_STORAGE, 4)                   /* ZEB_SS_BY_VARIABLE or ZEB_SS_BY_OBSERVATION */
ZEB_SS_INTEGERS(SELECTION, 5, 4004)            /* not 0 for the variables that take part; without it all do */
ZEB_SS_NUMBERS(WEIGHTS, 6, 4005)               /* of the n observations; without them all weigh 1 */

/* Basic estimates */
ZEB_SS_NUMBERS(MEAN, 7, 4006)
ZEB_SS_NUMBERS(RAW_MOMENT2, 8, 4007)
ZEB_SS_NUMBERS(RAW_MOMENT3, 9, 4008)
ZEB_SS_NUMBERS(RAW_MOMENT4, 10, 4009)
ZEB_SS_NUMBERS(CENTRAL_MOMENT2, 11, 4010)      /* variances */
ZEB_SS_NUMBERS(CENTRAL_MOMENT3, 12, 4011)
ZEB_SS_NUMBERS(CENTRAL_MOMENT4, 13, 4012)
ZEB_SS_NUMBERS(KURTOSIS, 14, 4013)
ZEB_SS_NUMBERS(SKEWNESS, 15, 4014)
ZEB_SS_NUMBERS(VARIATION, 18, 4017)
ZEB_SS_NUMBERS(COV, 19, 4018)                  /* a p x p matrix, like the next and PRODUCTS */
ZEB_SS_STORAGE(COV_STORAGE, 20)
ZEB_SS_NUMBERS(COR, 21, 4019)                  /* its diagonal holds the variances */
ZEB_SS_STORAGE(COR_STORAGE, 22)
ZEB_SS_NUMBERS(CARRIED_WEIGHTS, 23, 4020)      /* 2: sums of all weights so far and of their squares */
ZEB_SS_NUMBERS(SUM, 67, 4074)
ZEB_SS_NUMBERS(RAW_SUM2, 68, 4075)
ZEB_SS_NUMBERS(RAW_SUM3, 69, 4076)
ZEB_SS_NUMBERS(RAW_SUM4, 70, 4077)
ZEB_SS_NUMBERS(CENTRAL_SUM2, 71, 4078)
ZEB_SS_NUMBERS(CENTRAL_SUM3, 72, 4079)
ZEB_SS_NUMBERS(CENTRAL_SUM4, 73, 4080)
ZEB_SS_NUMBERS(PRODUCTS, 74, 4081)
ZEB_SS_STORAGE(PRODUCTS_STORAGE, 75)

/* Order statistics */
ZEB_SS_NUMBERS(MIN, 16, 4015)
ZEB_SS_NUMBERS(MAX, 17, 4016)
ZEB_SS_INTEGERS(QUANTILE_COUNT, 24, 4022)
ZEB_SS_NUMBERS(QUANTILE_ORDERS, 25, 4021)      /* QUANTILE_COUNT of them, each from 0 to 1 */
ZEB_SS_NUMBERS(QUANTILES, 26, 4023)            /* QUANTILE_COUNT of the first selected variable, then of the next */
ZEB_SS_NUMBERS(ORDER_STATS, 27, 4024)          /* sorted observations, n p numbers */
ZEB_SS_STORAGE(ORDER_STATS_STORAGE, 44)        /* like X_STORAGE */
ZEB_SS_NUMBERS(MEDIAN_ABS_DEV, 76, 4082)
ZEB_SS_NUMBERS(MEAN_ABS_DEV, 77, 4083)
ZEB_SS_NUMBERS(SORTED, 78, 4084)               /* may be the observations themselves */
ZEB_SS_STORAGE(SORTED_STORAGE, 79)             /* like X_STORAGE */

/* Streaming quantiles */
ZEB_SS_INTEGERS(STREAM_PARAM_COUNT, 62, 4066)  /* 1 */
ZEB_SS_NUMBERS(STREAM_PARAMS, 63, 4065)        /* the accuracy: greatest error of a rank, as a part of n */
ZEB_SS_INTEGERS(STREAM_ORDER_COUNT, 64, 4069)
ZEB_SS_NUMBERS(STREAM_ORDERS, 65, 4068)        /* like QUANTILE_ORDERS */
ZEB_SS_NUMBERS(STREAM_QUANTILES, 66, 4070)     /* like QUANTILES */

/* Covariance of groups of observations */
ZEB_SS_INTEGERS(GROUPS, 28, 4038)              /* the n observations' groups, from 0 on */
ZEB_SS_STORAGE(POOLED_COV_STORAGE, 29)
ZEB_SS_NUMBERS(POOLED_MEAN, 30, 4035)
ZEB_SS_NUMBERS(POOLED_COV, 31, 4034)           /* within the groups, over all of them */
ZEB_SS_INTEGERS(GROUP_SELECTION, 32, 4038)     /* for each group up to the highest: 1 when its results are wanted, else 0 */
ZEB_SS_NUMBERS(GROUP_MEANS, 33, 4037)          /* p of the first selected group, then of the next */
ZEB_SS_STORAGE(GROUP_COV_STORAGE, 34)
ZEB_SS_NUMBERS(GROUP_COVS, 35, 4036)           /* a matrix for each selected group */

/* Partial covariance of some variables given others */
ZEB_SS_INTEGERS(ROLES, 45, 4045)               /* 1 for the former, -1 for the latter, 0 for neither */
ZEB_SS_NUMBERS(PARTIAL_COV, 46, 4046)          /* of as many variables as have the role 1, like PARTIAL_COR */
ZEB_SS_STORAGE(PARTIAL_COV_STORAGE, 47)
ZEB_SS_NUMBERS(PARTIAL_COR, 48, 4047)          /* its diagonal holds the partial variances */
ZEB_SS_STORAGE(PARTIAL_COR_STORAGE, 49)

/* The correlation matrix near COR that is positive definite */
ZEB_SS_NUMBERS(DEFINITE_COR, 60, 4071)
ZEB_SS_STORAGE(DEFINITE_COR_STORAGE, 61)

/* Robust covariance */
ZEB_SS_STORAGE(ROBUST_COV_STORAGE, 36)
ZEB_SS_INTEGERS(ROBUST_PARAM_COUNT, 37, 4043)  /* 4 */
ZEB_SS_NUMBERS(ROBUST_PARAMS, 38, 4042)        /* breakdown point, tail probability, accuracy, most iterations */
ZEB_SS_NUMBERS(ROBUST_MEAN, 39, 4028)
ZEB_SS_NUMBERS(ROBUST_COV, 40, 4027)

/* Outliers */
ZEB_SS_INTEGERS(OUTLIER_PARAM_COUNT, 41, 4040) /* 3 */
ZEB_SS_NUMBERS(OUTLIER_PARAMS, 42, 4039)       /* start (1 mean, 2 median), tail probability, accuracy */
ZEB_SS_NUMBERS(OUTLIER_WEIGHTS, 43, 4041)      /* of the n observations; 0 for an outlier */

/* Missing values. An estimate is p means, then the rows of the covariance from the diagonal on: p (p + 3) / 2 numbers */
ZEB_SS_INTEGERS(MISSING_PARAM_COUNT, 50, 4049)    /* 5 */
ZEB_SS_NUMBERS(MISSING_PARAMS, 51, 4048)          /* most steps to the first estimate, steps of each imputation,
                                                     accuracy, number of imputations, number of missing values */
ZEB_SS_INTEGERS(MISSING_START_COUNT, 52, 4052)
ZEB_SS_NUMBERS(MISSING_START, 53, 4053)           /* an estimate to begin with */
ZEB_SS_INTEGERS(IMPUTED_COUNT, 54, 4055)
ZEB_SS_NUMBERS(IMPUTED, 55, 4054)                 /* for each imputation the missing values, by observation */
ZEB_SS_INTEGERS(MISSING_ESTIMATE_COUNT, 56, 4056)
ZEB_SS_NUMBERS(MISSING_ESTIMATES, 57, 4057)       /* one for each step of each imputation */
ZEB_SS_INTEGERS(MISSING_PRIOR_COUNT, 58, 4061)
ZEB_SS_NUMBERS(MISSING_PRIOR, 59, 4062)           /* p means, their count, degrees of freedom, rows of the scale matrix
                                                     from the diagonal on */
