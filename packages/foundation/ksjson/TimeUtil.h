#pragma once
#include "foundation/plainkit/TimeUtil.h"

namespace Kestrum::Brio {

// The time stamps that date-times are written as.
using TimeUtil = Plainkit::TimeUtil;

}  // namespace Kestrum::Brio
