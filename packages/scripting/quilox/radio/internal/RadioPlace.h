#pragma once
#include "engine/ui/Canvas.h"
#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox::Lib {

// A switch that is missing, or bound to nothing, is off.
inline bool IsValidAndOn(const rt::Ref<BoolRef>& flag) { return flag && flag->GetIsValid() && flag->GetValue(); }

// Where a ranged emitter or receiver stands.
struct RadioPlace {
  rt::Ref<rt::Transform> trans;
  rt::Ref<rt::Canvas> canvas;

  // Throws NullReferenceException when the transform is missing, or a canvas that is asked for.
  static RadioPlace Find(const rt::Ref<TransformRef>& transform, const rt::Ref<BoolRef>& isRangedByCanvas) {
    RadioPlace place{transform ? transform->GetValue() : nullptr};
    if (!place.trans) throw rt::NullReferenceException("transform");
    if (!IsValidAndOn(isRangedByCanvas)) return place;
    place.canvas = place.trans->GetComponentInParent<rt::Canvas>(true);
    if (!place.canvas) throw rt::NullReferenceException("canvas");
    return place;
  }
};

}  // namespace Quillfox::Lib
