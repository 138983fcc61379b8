/*
 * Carries radio signals over the signal bus. Each channel has two topics, a basic one heard by all
 * and a ranged one that also brings origin, range and axes. A receiver subscribes to both in
 * SetUp; each arriving signal is checked for state and type, a ranged one for distance too, and
 * then its payload goes to the callback. The subscriptions hold the receiver weakly, so somebody
 * else must keep it.
 */
#include "scripting/quilox/radio/LowLevelRadio.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/signal-system/SignalBus.h"

namespace Quillfox {

RT_CLASS(LowLevelRadioReceiver);

namespace {

// An axis of 0 or less is left out of the distance; a positive one counts in full, whatever its
// size. With an offset of (3, 4, 12) and axes (1, 1, 0) the distance is 5, which a range of 5
// still includes.
bool IsWithin(rt::Vector3 place, rt::Vector3 axes, const RangedRadioSignal& signal) {
  rt::Vector3 d = place - signal.Origin;
  return rt::Vector3{axes.x <= 0 ? 0 : d.x, axes.y <= 0 ? 0 : d.y, axes.z <= 0 ? 0 : d.z}.Magnitude() <= signal.Range;
}

std::string NameOfSignal(std::string_view record, const rt::Type* dataType) {
  return dataType ? fmt::format("Quillfox.{}<{}>", record, dataType->GetFullName())
                  : fmt::format("Quillfox.{}", record);
}

}  // namespace

void LowLevelRadioEmitter::Emit(std::string_view channelName, const RadioSignal& data) {
  SignalBus::Emit(RadioHelper::BuildTopic(channelName, false), data);
}

void LowLevelRadioEmitter::Emit(std::string_view channelName, const RadioSignal& data, float range,
                                rt::Vector3 rangeAffectedAxes, const rt::Ref<rt::Transform>& trans,
                                const rt::Ref<rt::Canvas>& uiCanvas) {
  // Written as a negation so that NaN, like a negative range, goes to all.
  if (!(range >= 0)) return Emit(channelName, data);
  SignalBus::Emit(RadioHelper::BuildTopic(channelName, true),
                  RangedRadioSignal(trans, range, rangeAffectedAxes, uiCanvas, data));
}

void LowLevelRadioReceiver::SetUp(std::string_view channelName, const Owner& refObj,
                                  const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas,
                                  Callback onDataReceived) {
  if (_isReceiving) throw rt::InvalidOperationException("当前RadioReceiver已经在接收了");
  RadioHelper::CheckTransformInCanvas(trans, uiCanvas);
  // This catches only a missing owner. A destroyed one passes here and ends the set-up after the
  // first subscription is tried.
  if (refObj.IsNull()) throw rt::ArgumentNullException("refObj");
  if (!onDataReceived) throw rt::ArgumentNullException("onDataReceived");
  // The ranged topic is the longer one: where the bus takes that, it takes the basic one too.
  SignalHelper::PreprocessTopic(RadioHelper::BuildTopic(channelName, true));
  SignalBus::Probe<RadioSignal>(RadioHelper::BuildTopic(channelName, false), refObj,
                                {rt::WeakRef(this), &LowLevelRadioReceiver::OnReceiveDataBasic});
  if (!refObj || refObj->GetDestroyed()) return;  // The bus has logged it.
  SignalBus::Probe<RangedRadioSignal>(RadioHelper::BuildTopic(channelName, true), refObj,
                                      {rt::WeakRef(this), &LowLevelRadioReceiver::OnReceiveDataRanged});
  // The state is stored only after both subscriptions have been made, so that an earlier throw or
  // return leaves the receiver idle and free for another SetUp.
  _channelName = channelName;
  _ownerHandle = rt::Cast<EngineDestroyable>(refObj);
  _trans = trans;
  _uiCanvas = uiCanvas;
  _onDataReceived = std::move(onDataReceived);
  _isReceiving = true;
}

void LowLevelRadioReceiver::SetUp(std::string_view channelName, const Owner& refObj,
                                  const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& uiCanvas,
                                  rt::Action<> onDataReceived) {
  // The wrapper is never empty, even around an empty action. An empty one is therefore passed on
  // as an empty Callback, so that the check for a missing callback still finds it.
  Callback withoutData = [onDataReceived](const rt::Box&) { onDataReceived(); };
  SetUp(channelName, refObj, trans, uiCanvas, onDataReceived ? withoutData : Callback());
}

void LowLevelRadioReceiver::TearDown() {
  // The flag falls first: a second call does nothing, and a signal already on its way is turned
  // down by Accepts.
  if (!std::exchange(_isReceiving, false)) return;
  SignalBus::UnProbe<RadioSignal>(RadioHelper::BuildTopic(_channelName, false),
                                  {rt::WeakRef(this), &LowLevelRadioReceiver::OnReceiveDataBasic});
  SignalBus::UnProbe<RangedRadioSignal>(RadioHelper::BuildTopic(_channelName, true),
                                        {rt::WeakRef(this), &LowLevelRadioReceiver::OnReceiveDataRanged});
  // The callback may be the last to keep the owner, and with it this receiver.
  Callback dropped = std::move(_onDataReceived);
}

bool LowLevelRadioReceiver::Accepts(const RadioSignal& sig, std::string_view record) const {
  // The bus still calls those who left during the emission.
  if (!_isReceiving) return false;
  // Two untyped ends match as well, both types being null. A float signal at an untyped receiver
  // does not match and is logged.
  if (sig.DataType == _dataType) return true;
  SignalAction::LogMismatch(NameOfSignal(record, sig.DataType), NameOfSignal(record, _dataType));
  return false;
}

void LowLevelRadioReceiver::OnReceiveDataBasic(const SignalTopicInfo&, const RadioSignal& sig) {
  if (Accepts(sig, "RadioSignal")) InvokeAction(sig.RawData);
}

void LowLevelRadioReceiver::OnReceiveDataRanged(const SignalTopicInfo&, const RangedRadioSignal& sig) {
  // hearsRanged is asked first, so a receiver that ignores ranged signals logs no mismatch for
  // them. The type comes before the distance, so a wrong type is logged even from out of range.
  if (hearsRanged && Accepts(sig, "RangedRadioSignal") && (_trans || _dataType) && IsInRange(sig))
    InvokeAction(sig.RawData);
}

void LowLevelRadioReceiver::InvokeAction(const rt::Box& data) {
  // The callback may call TearDown, which empties the member. The copy keeps the running function
  // alive until it returns.
  Callback kept = _onDataReceived;
  kept(data);
}

bool LowLevelRadioReceiver::IsInRange(const RangedRadioSignal& rrs) const {
  if (!_trans) return true;
  if (rrs.UICanvas) return IsUIInRange(rrs);
  return rrs.Range > 0 && IsWithin(_trans->GetPosition(), rrs.RangeAffectAxes, rrs);
}

bool LowLevelRadioReceiver::IsUIInRange(const RangedRadioSignal& rrs) const {
  // Two different canvases never hear each other. A receiver without a canvas is still measured,
  // by its transform's own position, and depth is left out in either case.
  if (_uiCanvas && _uiCanvas.Get() != rrs.UICanvas.Get()) return false;
  rt::Vector3 place = _uiCanvas ? RadioHelper::GetCanvasPosition(_trans, _uiCanvas) : _trans->GetPosition();
  return IsWithin(place, {rrs.RangeAffectAxes.x, rrs.RangeAffectAxes.y, 0}, rrs);
}

}  // namespace Quillfox
