#pragma once

namespace rt::gl {

// Uses the context that a window has made current, or makes one without any window. True for a window's.
bool UseContext();

// The processor draws.
bool IsSoftware();
// The software device reads, copies and computes at once, without waiting for what is being drawn into a texture that
// an earlier scene has sampled. Others keep the order by themselves.
void WaitForDrawing();

}  // namespace rt::gl
