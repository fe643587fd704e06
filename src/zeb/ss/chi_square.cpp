// The chi-square distribution, and the logarithm of the gamma function.
#include <wex/zeb_ss.h>

#include <boost/math/special_functions/gamma.hpp>
#include <cmath>
#include <limits>

namespace {

// Results that are infinite or not a number instead of exceptions.
using namespace boost::math::policies;
constexpr policy<domain_error<ignore_error>, pole_error<ignore_error>, overflow_error<ignore_error>,
                 evaluation_error<ignore_error>>
    QUIET;

}  // namespace

double __zebdChi2CDF(double nu, double x) {
    if (x <= 0 || nu <= 0) return 0;
    return std::isinf(x) ? 1 : boost::math::gamma_p(nu / 2, x / 2, QUIET);
}
double __zebdChi2PDF(double nu, double x) {
    return x > 0 && !std::isinf(x) ? boost::math::gamma_p_derivative(nu / 2, x / 2, QUIET) / 2 : 0;
}
double __zebdChi2ICDF(double nu, double p) {
    if (p == 1) return std::numeric_limits<double>::infinity();
    return 2 * boost::math::gamma_p_inv(nu / 2, p, QUIET);
}
double __zebdLGamma(double x) {
    int sign;
    return double(lgammal_r(x, &sign));
}
