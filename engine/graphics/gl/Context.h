#pragma once

namespace rt::gl {

// Uses the context that a window has made current, or makes one without any window. True for a window's.
bool UseContext();

}  // namespace rt::gl
