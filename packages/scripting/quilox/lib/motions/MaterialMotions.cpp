#include "scripting/quilox/lib/motions/MaterialMotions.h"

#include "scripting/quilox/lib/motions/internal/MotionValues.h"
#include "scripting/quilox/value-sources/MaterialSources.h"

// Takes the class, its base, the ending of its two fields' names, the kind of their sources, and the name by which
// errors know the chosen one.
#define DEFINE(Name, Base, Ending, Source, nameInErrors)                         \
  RT_CLASS(Name, RT_BASES(Self::Base), RT_FIELD(isSharedMaterial),               \
           RT_FIELD(renderMat##Ending).With(IgnoreCodeGenerationAttribute),      \
           RT_FIELD(sharedMat##Ending).With(IgnoreCodeGenerationAttribute));     \
  Name::Name()                                                                   \
      : renderMat##Ending(NewVariableOver<RenderMaterial##Source##RefType>()),   \
        sharedMat##Ending(NewVariableOver<SharedMaterial##Source##RefType>()) {} \
  void Name::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {   \
    Base::OnInitialize(ctx, onlyEssentials);                                     \
    InitializeAs(nameInErrors, _current = Choose(), ctx, onlyEssentials);        \
  }
#define FIELD_NAME(Ending) (isSharedMaterial ? "sharedMat" #Ending : "renderMat" #Ending)

namespace {

template <class Source>
auto NewVariableOver() {
  return rt::New<Quillfox::VariableRef<decltype(std::declval<Source>().GetValue())>>(rt::New<Source>());
}

}  // namespace

namespace Quillfox::Lib {

DEFINE(IN_MotionMaterialColor, IN_PropertyMotion, Color, Color, "_currentMatColor")
DEFINE(IN_MotionMaterialFade, IN_PropertyMotion, Color, Color, "_currentMatColor")
DEFINE(IN_MotionMaterialFloat, IN_PropertyMotion, Float, Float, "_currentMatFloat")
DEFINE(IN_MotionMaterialGradient, IN_ConvMotionGradient, Color, Color, "_currentMatColor")
DEFINE(IN_MotionMaterialOffset, IN_ConvMotionVectorOf, Offset, TextureOffset, FIELD_NAME(Offset))
DEFINE(IN_MotionMaterialTilling, IN_ConvMotionVectorOf, Tilling, TextureScale, FIELD_NAME(Tilling))
DEFINE(IN_MotionMateriaVector, IN_ConvMotionVectorOf, Vector, Vector4, FIELD_NAME(Vector))

}  // namespace Quillfox::Lib

void Quillfox::Lib::IN_MotionMaterialFade::Apply(float value) {
  rt::Color color = Require(_current, "material");
  color.a = value;
  _current->SetValue(color);
}
