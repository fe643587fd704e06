#include "df/spline.hpp"

namespace df {

DFStatus classify(const DFTask& task, bool all_callbacks, SplineKind& kind) {
    auto is = [&](SplineKind found) {
        kind = found;
        return DF_OK;
    };
    const std::int64_t type = task.type;
    switch (task.order) {
        case 0:
            if (type == DF_STEP_RIGHT) return is(SplineKind::step_right);
            if (type == DF_STEP_LEFT) return is(SplineKind::step_left);
            if (type == DF_LOOKUP) return is(SplineKind::lookup);
            return all_callbacks ? is(SplineKind::callbacks_only) : DF_BAD_TYPE;
        case 3:
            if (type == 1) return is(SplineKind::quadratic_with_knots);
            return type == 0 ? is(SplineKind::polynomial) : DF_BAD_TYPE;
        case 4:
            return is_cubic_type(type) ? is(SplineKind::polynomial) : DF_BAD_TYPE;
        default:
            return task.order >= 2 ? is(SplineKind::polynomial) : DF_BAD_TYPE;
    }
}

}  // namespace df
