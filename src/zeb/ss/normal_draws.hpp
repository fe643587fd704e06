// Random numbers for one call of a method: always the same ones.
#pragma once
#include <wex/zeb.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/scratch.hpp"

namespace ss {

class NormalDraws {
    StreamState* stream = nullptr;
    std::int32_t size, left = 0;
    wex::Scratch<double> numbers;

  public:
    const std::int32_t status;  // negative: there is no stream

    // At most `most` numbers are taken at a time.
    explicit NormalDraws(std::int64_t most)
        : size(std::int32_t(std::clamp<std::int64_t>(most, 4096, std::numeric_limits<std::int32_t>::max()))),
          numbers(size),
          status([this] {
              constexpr std::uint32_t SEED[] = {1, 0x40000};  // odd: others have short periods
              return __zebNewStreamEx(&stream, ZEB_MCG59, 2, SEED);
          }()) {}
    ~NormalDraws() {
        if (stream) __zebDeleteStream(&stream);
    }
    NormalDraws(const NormalDraws&) = delete;
    explicit operator bool() const { return bool(numbers); }

    // The next `count` standard normal numbers, or null when the generator fails.
    const double* take(std::int64_t count) {
        if (count > left) {
            if (_zebdRngGaussian(ZEB_GAUSSIAN_ICDF, stream, size, numbers.data(), 0, 1) < 0) return nullptr;
            left = size;
        }
        left -= std::int32_t(count);
        return numbers.data() + left;
    }
    // The root of a chi-square number; not a number when the generator fails.
    double chi(double freedom) {
        double square;
        const bool fails = _zebdRngGamma(0, stream, 1, &square, freedom / 2, 0, 2) < 0;
        return fails ? std::numeric_limits<double>::quiet_NaN() : std::sqrt(square);
    }
};

}  // namespace ss
