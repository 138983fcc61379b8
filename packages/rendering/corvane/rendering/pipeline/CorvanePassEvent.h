#pragma once
#include "engine/core/Enum.h"

namespace Corvane::Rendering {

// A pass's place in the frame. Every number between the named ones is a place too: `AfterRenderingOpaques + 1`.
enum class CorvanePassEvent : int32_t {
  BeforeRendering = 0,
  BeforeRenderingShadows = 50,
  AfterRenderingShadows = 100,
  BeforeRenderingPrepasses = 150,
  AfterRenderingPrePasses = 200,
  BeforeRenderingOpaques = 250,
  AfterRenderingOpaques = 300,
  BeforeRenderingSkybox = 350,
  AfterRenderingSkybox = 400,
  BeforeRenderingTransparents = 450,
  AfterRenderingTransparents = 500,
  BeforeRenderingPostProcessing = 550,
  AfterRenderingPostProcessing = 600,
  AfterRendering = 1000,
};
RT_ENUM(CorvanePassEvent, BeforeRendering, BeforeRenderingShadows, AfterRenderingShadows, BeforeRenderingPrepasses,
        AfterRenderingPrePasses, BeforeRenderingOpaques, AfterRenderingOpaques, BeforeRenderingSkybox,
        AfterRenderingSkybox, BeforeRenderingTransparents, AfterRenderingTransparents, BeforeRenderingPostProcessing,
        AfterRenderingPostProcessing, AfterRendering)

constexpr CorvanePassEvent operator+(CorvanePassEvent event, int offset) {
  return CorvanePassEvent(uint32_t(event) + uint32_t(offset));
}

// A place as authors give it: a named event and a shift from it.
struct PassEventDescriptor {
  RT_RECORD(PassEventDescriptor)
  CorvanePassEvent passEvent = CorvanePassEvent::BeforeRendering;
  int offset = 0;

  CorvanePassEvent GetEvent() const { return passEvent + offset; }
  int GetHashCode() const { return int(GetEvent()); }
  // Two are equal when they name the same place; Equals asks for the same words too.
  bool operator==(const PassEventDescriptor& other) const { return GetEvent() == other.GetEvent(); }
  bool Equals(const PassEventDescriptor& other) const { return passEvent == other.passEvent && offset == other.offset; }
  // Returns a text such as "AfterRenderingSkybox(0)".
  std::string ToString() const { return rt::EnumName(passEvent) + "(" + std::to_string(offset) + ")"; }
};

}  // namespace Corvane::Rendering
