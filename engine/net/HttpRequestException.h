#pragma once
#include "engine/core/Exception.h"

namespace rt {

// There was no answer: no connection, or one that broke.
RT_EXCEPTION(HttpRequestException, Exception);

}  // namespace rt
