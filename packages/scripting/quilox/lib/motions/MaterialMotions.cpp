#include "scripting/quilox/lib/motions/ConvMotions.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"
#include "scripting/quilox/value-sources/MaterialSources.h"

// Motions of a property of a material. Each has two prepared variables, whose sources the author fills in: one for the
// material of a renderer, and one for a material asset, which all its users share. `isSharedMaterial` picks the one
// that is used, at the initialisation. A source without a material is an error.
namespace Quillfox::Lib {

namespace {

template <class Source>
auto NewVariableOver() {
  return rt::New<Quillfox::VariableRef<decltype(std::declval<Source>().GetValue())>>(rt::New<Source>());
}

}  // namespace

// Takes the class, its base, the ending of its two fields' names, the kind of their sources, the name by which errors
// know the chosen one, and the steps of the class.
#define MATERIAL_MOTION(Name, Base, Ending, Source, nameInErrors, ...)                           \
  class Name : public Base {                                                                     \
    RT_OBJECT(Name)                                                                              \
    using Variable = decltype(NewVariableOver<RenderMaterial##Source##RefType>());               \
    bool isSharedMaterial = false;                                                               \
    Variable renderMat##Ending = NewVariableOver<RenderMaterial##Source##RefType>();             \
    Variable sharedMat##Ending = NewVariableOver<SharedMaterial##Source##RefType>();             \
    void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {              \
      Base::OnInitialize(ctx, onlyEssentials);                                                   \
      InitializeAs(nameInErrors, _current = Choose(), ctx, onlyEssentials);                      \
    }                                                                                            \
    Variable Choose() const { return isSharedMaterial ? sharedMat##Ending : renderMat##Ending; } \
    __VA_ARGS__                                                                                  \
   private:                                                                                      \
    Variable _current;                                                                           \
  };                                                                                             \
  RT_CLASS(Name, RT_BASES(Base), RT_FIELD(isSharedMaterial),                                     \
           RT_FIELD(renderMat##Ending).With(IgnoreCodeGenerationAttribute),                      \
           RT_FIELD(sharedMat##Ending).With(IgnoreCodeGenerationAttribute));
#define FIELD_NAME(Ending) (isSharedMaterial ? "sharedMat" #Ending : "renderMat" #Ending)

MATERIAL_MOTION(
    IN_MotionMaterialColor, IN_PropertyMotion<IN_MotionColor>, Color, Color, "_currentMatColor",
    rt::Ref<rt::Object> GetOwner() const override { return _current->GetTarget(); } std::optional<rt::Color> Read()
        override { return Require(_current, "material"); } void Apply(rt::Color value)
            override { _current->SetValue(value); })
MATERIAL_MOTION(
    IN_MotionMaterialFade, IN_PropertyMotion<IN_MotionFloat>, Color, Color, "_currentMatColor",
    rt::Ref<rt::Object> GetOwner() const override { return _current->GetTarget(); } std::optional<float> Read()
        override { return Require(_current, "material").a; } void Apply(float value) override {
          rt::Color color = Require(_current, "material");
          color.a = value;
          _current->SetValue(color);
        })
MATERIAL_MOTION(
    IN_MotionMaterialFloat, IN_PropertyMotion<IN_MotionFloat>, Float, Float, "_currentMatFloat",
    rt::Ref<rt::Object> GetOwner() const override { return _current->GetTarget(); } std::optional<float> Read()
        override { return Require(_current, "material"); } void Apply(float value)
            override { _current->SetValue(value); })
MATERIAL_MOTION(
    IN_MotionMaterialGradient, IN_ConvMotionGradient, Color, Color, "_currentMatColor",
    void Apply(rt::Color value) override { _current->SetValue(value); })
MATERIAL_MOTION(
    IN_MotionMaterialOffset, IN_ConvMotionVectorOf<rt::Vector2>, Offset, TextureOffset, FIELD_NAME(Offset),
    rt::Ref<VariableReferenceBase> GetResultRef() override { return Choose(); })
MATERIAL_MOTION(
    IN_MotionMaterialTilling, IN_ConvMotionVectorOf<rt::Vector2>, Tilling, TextureScale, FIELD_NAME(Tilling),
    rt::Ref<VariableReferenceBase> GetResultRef() override { return Choose(); })
MATERIAL_MOTION(
    IN_MotionMateriaVector, IN_ConvMotionVectorOf<rt::Vector4>, Vector, Vector4, FIELD_NAME(Vector),
    rt::Ref<VariableReferenceBase> GetResultRef() override { return Choose(); })

}  // namespace Quillfox::Lib
