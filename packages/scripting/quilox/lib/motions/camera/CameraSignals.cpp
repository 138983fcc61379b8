/*
 * Turns an emitter's variables into a plain modulation record and sends it by radio. Values are
 * read at the moment of Emit, so later changes to the variables reach a camera only with the next
 * signal.
 */
#include "scripting/quilox/lib/motions/camera/CameraSignals.h"

#include "scripting/quilox/core/DLog.h"

namespace Quillfox::Lib {

RT_CLASS(CameraShakeModulation, RT_FIELD(ampMultiplier), RT_FIELD(freqMultiplier), RT_FIELD(forceRestart),
         RT_FIELD(duration));
RT_CLASS(CameraZoomModulation, RT_FIELD(changeMethod), RT_FIELD(targetMethod), RT_FIELD(intensity));
RT_CLASS(CameraShakerRadioEmitter, RT_BASES(RadioEmitterBase), RT_FIELD(ampMultiplier), RT_FIELD(freqMultiplier),
         RT_FIELD(durationOverride), RT_FIELD(forceRestart));
RT_CLASS(CameraZoomerRadioEmitter, RT_BASES(RadioEmitterBase), RT_FIELD(intensity), RT_FIELD(changeMethod),
         RT_FIELD(moveMethod));
RT_CLASS(CameraShakerRadioReceiver, RT_BASES(Self::RadioReceiverBaseOf));
RT_CLASS(CameraZoomerRadioReceiver, RT_BASES(Self::RadioReceiverBaseOf));
RT_CLASS(IN_CameraShaker, RT_BASES(Self::IN_CameraSignal));
RT_CLASS(IN_CameraZoomer, RT_BASES(Self::IN_CameraSignal));

namespace {

float Required(const rt::Ref<FloatRef>& variable, const char* name) {
  if (!VariableReferenceExtensions::CheckValid(variable)) throw VariableInvalidException(name);
  return variable->GetValue();
}

}  // namespace

void CameraShakerRadioEmitter::Emit() {
  if (!GetIsSetUp()) return DLog::LogError("当前CameraShakerRadioEmitter未执行SetUp");
  // Values match the record's members by position, and swapped floats would still compile. Both
  // multipliers are checked before Send, so an unbound one sends nothing.
  Send(CameraShakeModulation{Required(ampMultiplier, "ampMultiplier"), Required(freqMultiplier, "freqMultiplier"),
                             forceRestart->GetValue(), durationOverride->GetValue()});
}

void CameraZoomerRadioEmitter::Emit() {
  if (!GetIsSetUp()) return DLog::LogError("当前CameraZoomerRadioEmitter未执行SetUp");
  // Without changeMethod the record carries false, and the zoomer ignores moveMethod. Intensity
  // scales the authored change: 0.5 on a changeValue of -20 takes a field of view from 60 to 50.
  Send(CameraZoomModulation{changeMethod && changeMethod->GetValue(), moveMethod, Required(intensity, "intensity")});
}

}  // namespace Quillfox::Lib
