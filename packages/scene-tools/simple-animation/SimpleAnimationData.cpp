/*
 * Registers the fields of the animation records for reflection, and holds the two methods of
 * SimpleAnimationData that need more than a line.
 */
#include "scene-tools/simple-animation/SimpleAnimationData.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"

namespace Kestrum::Nimbo::SimpleAnim {

RT_CLASS(SimpleAnimationDataPair, RT_FIELD(key), RT_FIELD(value));
RT_CLASS(SimpleAnimationFrame, RT_FIELD(rawValue), RT_FIELD(frameIndex), RT_FIELD(curveHandleLeft),
         RT_FIELD(curveHandleRight));
RT_CLASS(SimpleAnimationFrameList, RT_FIELD(propName), RT_FIELD(Items));
RT_CLASS(SimpleAnimationData, RT_MARK(rt::Serializable), RT_FIELD(guid).With(rt::Serialized),
         RT_FIELD(name).With(rt::Serialized), RT_FIELD(length), RT_FIELD(frameRate),
         RT_FIELD(modifyToken).With(rt::Serialized), RT_FIELD(varList), RT_FIELD(frames), RT_FIELD(isChanged),
         RT_FIELD(isRemote));

int SimpleAnimationData::GetFramesTotal() const {
  // Halves go to the even number in the usual rounding mode: 0.0625 s at 24 frames is 1.5 and
  // gives 2.
  const float total = std::nearbyint(length * float(frameRate));
  // Converting NaN or a float beyond the range of int is undefined, so NaN becomes 0 and the rest
  // is clamped first.
  return std::isnan(total) ? 0 : int(std::clamp(total, -1e9f, 1e9f));
}

rt::Ref<SimpleAnimationData> SimpleAnimationData::DeepClone(const rt::Ref<SimpleAnimationData>& data) {
  if (!data) return nullptr;
  // Not through JSON, whose writer rounds the handles.
  const auto clone = rt::New<SimpleAnimationData>();
  rt::CopyAuthoredFields(*data, *clone);
  return clone;
}

}  // namespace Kestrum::Nimbo::SimpleAnim
