#pragma once
#include "engine/scene/Transform.h"
#include "scripting/quilox/signal-system/SignalTopic.h"
#include "scripting/quilox/variables/ValueKinds.h"

namespace rt {
class Canvas;
}

// Radio is a broadcast on a named channel: to all of its receivers, or to those within a range around the emitter.
namespace Quillfox {

// Returns the type that a typed signal of T declares. All kinds of text count as one, and a Ref as its class.
template <class T>
const rt::Type& RadioPayloadType() {
  if constexpr (std::convertible_to<T, std::string_view>)
    return rt::TypeOf<std::string>();
  else
    return ValueTypeOf<T>();
}

// What is sent. A typed signal reaches only the receivers of exactly its type, an untyped one only untyped receivers.
//
//   RadioSignal(2.5f)             typed: float
//   RadioSignal(rt::Box(2.5f))    untyped
//   RadioSignal()                 untyped, without a payload
struct RadioSignal {
  RT_RECORD(RadioSignal)
  RadioSignal(rt::Box data = {}, const rt::Type* dataType = nullptr) : RawData(std::move(data)), DataType(dataType) {}
  template <class T>
  requires(!std::derived_from<T, RadioSignal> && !std::is_null_pointer_v<T>) RadioSignal(T data)
      : RadioSignal(rt::Box(std::move(data)), &RadioPayloadType<T>()) {}

  rt::Box RawData;
  const rt::Type* DataType;  // Null for an untyped signal.
};

// A signal with the place that it was sent from, as that was at the time.
struct RangedRadioSignal : RadioSignal {
  RT_RECORD(RangedRadioSignal)
  RangedRadioSignal() = default;
  // Throws without a transform, and for one that is not under the canvas.
  RangedRadioSignal(const rt::Ref<rt::Transform>& trans, float range, rt::Vector3 rangeAffectAxes,
                    const rt::Ref<rt::Canvas>& uiCanvas, RadioSignal signal);

  rt::Vector3 Origin;
  rt::Vector3 RangeAffectAxes;  // An axis with 0 or less does not count in the distance.
  float Range = 0;
  // With a canvas, origin and range are in its units; without one in those of the world.
  rt::Ref<rt::Component> UICanvas;
};

class RadioHelper {
 public:
  // Returns "Quilox/Radio/<channel>/basic" or ".../ranged". The name is not checked: a receiver of "+" hears them all.
  static ZeroAllocTopicString BuildTopic(std::string_view channelName, bool isRanged);
  // Throws InvalidOperationException when both are there and the transform does not lie under the canvas.
  static void CheckTransformInCanvas(const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas);
  // Returns the transform's place on the screen in the canvas's units, with z = 0.
  static rt::Vector3 GetCanvasPosition(const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas);
  // Returns the switches that a ranged signal takes: 1 for an axis that counts.
  static rt::Vector3 GetAxes(bool x, bool y, bool z) { return {float(x), float(y), float(z)}; }
  // Shows a range as a line along each axis that counts, while debug lines are shown. Returns the range.
  static float DrawGizmos(const rt::Ref<rt::Transform>& transform, const rt::Ref<rt::Canvas>& canvas,
                          bool isRangedByCanvas, bool affectAxisX, bool affectAxisY, bool affectAxisZ, float range);
};

}  // namespace Quillfox
