#pragma once
#include "engine/ui/Canvas.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/radio/RadioSignal.h"

// The two ends of a radio channel, for code. Of the main thread.
//
//   auto receiver = rt::New<LowLevelRadioReceiverOf<float>>();
//   receiver->SetUp("level", owner, transform, nullptr, {rt::WeakRef(this), &Lamp::OnLevel});
//   LowLevelRadioEmitter::Emit("level", 0.5f, 10, rt::Vector3::One(), switchTransform, nullptr);
namespace Quillfox {

// Every receiver has been called when Emit returns. What one of them throws ends the emission and reaches the caller.
struct LowLevelRadioEmitter {
  static void Emit(std::string_view channelName, const RadioSignal& data = {});
  // With a range of 0 or more it reaches those within that distance of the transform; with any other, all.
  static void Emit(std::string_view channelName, const RadioSignal& data, float range, rt::Vector3 rangeAffectedAxes,
                   const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas);
  static void Emit(std::string_view channelName, float range, rt::Vector3 rangeAffectedAxes,
                   const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas) {
    Emit(channelName, {}, range, rangeAffectedAxes, trans, uiCanvas);
  }
};

// Hears one channel for as long as it is kept, is not torn down, and its owner lives. A signal of another type than its
// own is logged as an error. Without a transform an untyped receiver hears no ranged signals, and a typed one all.
class LowLevelRadioReceiver : public rt::Object {
  RT_OBJECT(LowLevelRadioReceiver)
  using Owner = rt::Ref<Plainkit::IDestroyable>;
  using Callback = rt::Action<const rt::Box&>;
  // Without a type it is an untyped receiver.
  explicit LowLevelRadioReceiver(const rt::Type* dataType = nullptr) : _dataType(dataType) {}

  // Throws InvalidOperationException while it is receiving. After any failure it is idle, as it is for a destroyed
  // owner.
  void SetUp(std::string_view channelName, const Owner& refObj, const rt::Ref<rt::Transform>& trans,
             const rt::Ref<rt::Canvas>& uiCanvas, Callback onDataReceived);
  void SetUp(std::string_view channelName, const Owner& refObj, const rt::Ref<rt::Transform>& trans,
             const rt::Ref<rt::Canvas>& uiCanvas, rt::Action<> onDataReceived);
  void SetUp(std::string_view channelName, const Owner& refObj, Callback onDataReceived) {
    SetUp(channelName, refObj, nullptr, nullptr, std::move(onDataReceived));
  }
  void SetUp(std::string_view channelName, const Owner& refObj, rt::Action<> onDataReceived) {
    SetUp(channelName, refObj, nullptr, nullptr, std::move(onDataReceived));
  }
  // Ends this receiver's subscriptions and no others. It must be called before another SetUp, also when the owner is
  // gone.
  void TearDown();

  bool IsInRange(const RangedRadioSignal& rrs) const;

  // Without it, it hears only what is sent to all.
  bool hearsRanged = true;

 private:
  void OnReceiveDataBasic(const SignalTopicInfo& topic, const RadioSignal& sig);
  void OnReceiveDataRanged(const SignalTopicInfo& topic, const RangedRadioSignal& sig);
  bool Accepts(const RadioSignal& sig, std::string_view record) const;
  bool IsUIInRange(const RangedRadioSignal& rrs) const;
  void InvokeAction(const rt::Box& data);

  const rt::Type* _dataType;
  std::string _channelName;
  // Owners are not kept, since they keep their receivers. A handle that stands for an engine object has no other
  // holder.
  rt::Ref<EngineDestroyable> _ownerHandle;
  rt::Ref<rt::Transform> _trans;
  rt::Ref<rt::Canvas> _uiCanvas;
  Callback _onDataReceived;
  bool _isReceiving = false;
};

// Returns the payload of a typed signal. An absent one is T's default.
template <class T>
T RadioDataAs(const rt::Box& data) {
  T value{};
  if (!data.IsEmpty()) rt::TypeOf<T>().Assign(&value, data);
  return value;
}

template <class T>
class LowLevelRadioReceiverOf : public LowLevelRadioReceiver {
  RT_LOCAL_OBJECT(LowLevelRadioReceiverOf, LowLevelRadioReceiver)
  LowLevelRadioReceiverOf() : LowLevelRadioReceiver(&RadioPayloadType<T>()) {}

  // The callback takes a T, or a box, or nothing.
  void SetUp(std::string_view channelName, const Owner& refObj, const rt::Ref<rt::Transform>& trans,
             const rt::Ref<rt::Canvas>& uiCanvas, rt::Action<T> onDataReceived) {
    Callback unboxing = [onDataReceived](const rt::Box& data) { onDataReceived(RadioDataAs<T>(data)); };
    LowLevelRadioReceiver::SetUp(channelName, refObj, trans, uiCanvas, onDataReceived ? unboxing : Callback());
  }
  void SetUp(std::string_view channelName, const Owner& refObj, const rt::Ref<rt::Transform>& trans,
             const rt::Ref<rt::Canvas>& uiCanvas, rt::Action<> onDataReceived) {
    LowLevelRadioReceiver::SetUp(channelName, refObj, trans, uiCanvas, std::move(onDataReceived));
  }
  void SetUp(std::string_view channelName, const Owner& refObj, rt::Action<T> onDataReceived) {
    SetUp(channelName, refObj, nullptr, nullptr, std::move(onDataReceived));
  }
  void SetUp(std::string_view channelName, const Owner& refObj, rt::Action<> onDataReceived) {
    SetUp(channelName, refObj, nullptr, nullptr, std::move(onDataReceived));
  }
};

}  // namespace Quillfox
