#pragma once
#include "engine/graphics/Material.h"
#include "rendering/corvane/image-processing/ImageProcessor.h"

// What the library's effects are made of. The vignette, for example, is
//
//   VignetteValues       its settings as plain fields with their limits
//   VignetteImplement    those values, and the draws
//   VignetteProcessing   those values as a component
//   Vignette             the same settings as state parameters of an asset
namespace Corvane::Rendering {

// Declares the field m_Name with its default, GetName and SetName.
#define CORVANE_VALUE(Type, Name, ...)               \
  Type m_##Name{__VA_ARGS__};                        \
  const Type& Get##Name() const { return m_##Name; } \
  void Set##Name(const Type& value) { m_##Name = value; }
// The same for a number that SetName keeps to a minimum, and to a maximum if there is one.
#define CORVANE_LIMITED(Type, Name, value, ...) \
  Type m_##Name = value;                        \
  Type Get##Name() const { return m_##Name; }   \
  void Set##Name(Type number) { m_##Name = Data::Limited(number, __VA_ARGS__); }
// Declares the state parameter m_Name with its constructor's arguments, and GetName and SetName for its value, which
// counts from then on.
#define CORVANE_PARAMETER(Class, Name, ...)                     \
  Data::Class m_##Name{__VA_ARGS__};                            \
  const auto& Get##Name() const { return m_##Name.GetValue(); } \
  void Set##Name(const Data::Class::Value& value) {             \
    m_##Name.SetValue(value);                                   \
    m_##Name.SetState(true);                                    \
  }

// The keys of a curve that rises straight from 0 to 1.
inline std::vector<rt::Keyframe> RisingKeys() { return {{0, 0, 1, 1}, {1, 1, 1, 1}}; }

// Records the steps that effects share. The profiling sample lasts as long as this object.
class EffectRecorder {
 public:
  EffectRecorder(::Ruvik::IRuvikGraphics& graphics, const rt::Ref<rt::Material>& material, std::string_view tag = {});
  ~EffectRecorder() { _graphics.EndSample(_tag); }
  EffectRecorder(const EffectRecorder&) = delete;

  // Takes a temporary with bilinear filtering.
  void Take(rt::PropertyId id, const rt::RenderTextureDescriptor& descriptor) const;
  // Fills the target, which has the descriptor's size, with a pass of the material.
  void Draw(const rt::TargetId& target, const rt::RenderTextureDescriptor& size, int pass = 0) const;
  // The same, with the source as "_SourceTexture".
  void Draw(const rt::TargetId& source, const rt::TargetId& target, const rt::RenderTextureDescriptor& size,
            int pass = 0) const;

 private:
  ::Ruvik::IRuvikGraphics& _graphics;
  const rt::Ref<rt::Material>& _material;
  std::string_view _tag;
};

// An effect that draws with one shader.
class EffectImplement : public ::Ruvik::IImageProcessing {
 public:
  using Graphics = ::Ruvik::IRuvikGraphics;
  struct Kind {
    PRIORITYS priority;
    const char* shaderName;
    const char* missingShaderError;  // null where nothing is logged
  };

  PRIORITYS GetPriority() final { return _kind.priority; }
  virtual void OnOwnerEnabled() {}
  // Makes the material; an effect with conditions of its own adds them.
  bool Initialize(Graphics& graphics) override;
  void Dispose() final;
  const Kind& GetKind() const { return _kind; }
  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void SetCoreShader(const rt::Ref<rt::Shader>& shader) { m_CoreShader = shader; }

 protected:
  explicit EffectImplement(Kind kind) : _kind(kind) {}
  ~EffectImplement() = default;
  // Returns whether the current camera makes a depth texture, and logs the error when it does not.
  static bool RequireDepth(Graphics& graphics, const char* error);

  rt::Ref<rt::Material> m_CoreMaterial;

 private:
  Kind _kind;
  rt::Ref<rt::Shader> m_CoreShader;
};

// An ImageProcessor or ImageProcessing with its implementation. It gets the effect's usual shader when it is enabled
// without one.
template <class Base, class Implement>
class EffectOwner : public Base {
 public:
  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void SetCoreShader(const rt::Ref<rt::Shader>& shader) { m_CoreShader = shader; }
  // Goes through the setters, as authored fields have passed none.
  virtual void CopySettings(Implement& to) const = 0;

 protected:
  void OnEnabled() override {
    if (!m_CoreShader) m_CoreShader = rt::Shader::Find(m_Implement.GetKind().shaderName);
    m_Implement.OnOwnerEnabled();
  }
  void SetupImplement() final {
    CopySettings(m_Implement);
    m_Implement.SetCoreShader(m_CoreShader);
  }
  ::Ruvik::IImageProcessing& GetImplement() final { return m_Implement; }

  rt::Ref<rt::Shader> m_CoreShader;

 private:
  Implement m_Implement;
};

template <class Implement>
using EffectAsset = EffectOwner<ImageProcessor, Implement>;

template <class Implement, class Values>
class EffectComponent : public EffectOwner<ImageProcessing, Implement>, public Values {};

// Describes an effect's asset and its component, whose settings have the given names, and defines their CopySettings.
#define CORVANE_EFFECT(Name, ...)                                    \
  CORVANE_OWNER(Name, ImageProcessor, Name##Implement, __VA_ARGS__); \
  CORVANE_OWNER(Name##Processing, ImageProcessing, Name##Implement, __VA_ARGS__)
// The same for one of the two.
#define CORVANE_OWNER(Name, Base, Implement, ...)                                              \
  RT_CLASS(Name, RT_BASES(Base), RT_FIELD(m_CoreShader), RT_EACH(CORVANE_FIELD, __VA_ARGS__)); \
  void Name::CopySettings(Implement& to) const { RT_EACH(CORVANE_COPY, __VA_ARGS__) }
#define CORVANE_COPY(Name) to.Set##Name(Get##Name());
#define CORVANE_FIELD(Name) RT_FIELD(m_##Name),

}  // namespace Corvane::Rendering
