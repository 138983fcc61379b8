#pragma once
#include "engine/render/ImageEffect.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/EditorHooks.h"

// Blurs of a camera's picture, which stand beside the camera, and blurs that are made once when they are enabled. A
// camera's picture passes unchanged while its blur has no shader that the device can run; the log tells of one that is
// missing at the start. The shaders lie in this package's resources.
namespace KestrumPostProcessing {

using Target = rt::Ref<rt::RenderTexture>;

class PostEffectBase : public rt::Behaviour {
  RT_OBJECT(PostEffectBase)
  rt::Ref<rt::Shader> shader;
  // Returns the material of the shader, made on first use, or none without a shader that runs.
  rt::Ref<rt::Material> Get_Material();

 protected:
  static rt::Ref<rt::Material> GenerateMaterial(const rt::Ref<rt::Shader>& shader);
  void OnStarted() override;

 private:
  rt::Ref<rt::Material> _material;
};

// Smears the picture outwards from a point. Its shader is "Kestrum/ScreenEffects/RadialBlur".
class RadialBlurEffect : public PostEffectBase, public rt::IImageEffect {
  RT_OBJECT(RadialBlurEffect)
  float blurFactor = 0.03f, lerpFactor = 1.5f;
  int iteration = 3, downSampleFactor = 2;
  rt::Vector2 blurCenter{0.5f, 0.5f};

  void OnRenderImage(const Target& source, const Target& destination) override;
};

// What the blurs along two axes share. They work on a picture whose sides are halved DownSampleNum times; where the
// mask is white, the picture stays sharp.
class SeparableBlur : public rt::Behaviour {
  RT_OBJECT(SeparableBlur)
  int DownSampleNum;
  float BlurSpreadSize;
  int BlurIterations;
  rt::Ref<rt::Texture> MaskTex;

 protected:
  SeparableBlur(int downSamples, float spread, int iterations)
      : DownSampleNum(downSamples), BlurSpreadSize(spread), BlurIterations(iterations) {}
  void OnDisabled() override;
  // Returns the material, made on first use, or none without a shader that runs.
  const rt::Ref<rt::Material>& UseMaterial(const rt::Ref<rt::Shader>& shader);
  float GetSpread(int iteration) const;
  void Combine(const rt::Ref<rt::Texture>& sharp, const Target& blurred, const Target& destination, int pass);

  rt::Ref<rt::Material> _material;
};

// Its shader is "Kestrum/ScreenEffects/MaskBlurEffect", or one with the same passes.
class MaskBlur : public SeparableBlur {
  RT_OBJECT(MaskBlur)
  rt::Ref<rt::Shader> BlurShader;
  bool isMask = false;

 protected:
  using SeparableBlur::SeparableBlur;
  void BlurInto(const rt::Ref<rt::Texture>& source, rt::TextureFormat format, const Target& destination, bool masked);
  void BlurCameraImage(const Target& source, const Target& destination);
  // Makes a new material for a blur that runs once. Logs an error and returns false without a shader that runs.
  bool RenewMaterial();
  Target MakeResult(int width, int height) const;
};

// DownSampleNum, BlurSpreadSize and BlurIterations of all components of a class, for code that steers them together.
template <class Effect>
struct SharedValues {
  static inline int ChangeValue = 0;
  static inline float ChangeValue2 = 0;
  static inline int ChangeValue3 = 0;

  std::tuple<int, float, int> followed;  // as this component has last shared or taken them
};

// Only an authoring tool writes its shared values, and it does not follow them.
class MaskBlurEffect : public MaskBlur,
                       public rt::IImageEffect,
                       public rt::IEditorHooks,
                       public SharedValues<MaskBlurEffect> {
  RT_OBJECT(MaskBlurEffect)
  static constexpr const char* ShaderName = "Kestrum/ScreenEffects/MaskBlurEffect";
  MaskBlurEffect() : MaskBlur(1, 1, 1) {}
  void OnValidate() override;
  rt::Ref<rt::Material> GetBlurMaterial() { return UseMaterial(BlurShader); }
  void OnRenderImage(const Target& source, const Target& destination) override { BlurCameraImage(source, destination); }

 protected:
  void OnStarted() override;
};

// Finds its shader itself. It writes the shared values when it starts, and follows them from then on. When one of its
// own fields is changed later, the shared value becomes that.
class MaskBlurEffect_Layer : public MaskBlur, public rt::IImageEffect, public SharedValues<MaskBlurEffect_Layer> {
  RT_OBJECT(MaskBlurEffect_Layer)
  static constexpr const char* ShaderName = "Kestrum/ScreenEffects/MaskBlurEffect3";
  int selectiveRenderLayer = -1;  // content may set it; nothing reads it
  MaskBlurEffect_Layer() : MaskBlur(1, 1, 1) {}
  rt::Ref<rt::Material> GetBlurMaterial() { return UseMaterial(BlurShader); }
  void OnRenderImage(const Target& source, const Target& destination) override { BlurCameraImage(source, destination); }

 protected:
  void OnStarted() override;
  void OnFrame() override;
};

// Takes one picture with some cameras, and shows it blurred on its object, a unit quad that it places so that it fills
// the far end of another camera's view. The cameras rest as long as it is enabled. What stands before the picture can
// be touched if the room can. So the other camera sees nothing of the room, and a mere ornament has no collider.
class FrameBlurEffect : public MaskBlur {
  RT_OBJECT(FrameBlurEffect)
  static constexpr const char* ShaderName = MaskBlurEffect::ShaderName;
  FrameBlurEffect() : MaskBlur(2, 3, 1) {}
  Target destRT, sourceRT;
  std::vector<rt::Ref<rt::Camera>> BlurCameras;
  rt::Ref<rt::Material> FrameBlurMaterial;  // of the quad
  rt::Ref<rt::Camera> TargetCam;
  float len = 1;  // how far the quad stands in front of the far plane
  bool isDisableBlurCam = true;
  // From the last placing: half the field of view in degrees, the quad's height, and its distance from the camera.
  float angle = 0, scale = 0, camelen = 0;

  void CreatBackground();

 protected:
  void OnEnabled() override;
  // The window that it lies in may be growing yet.
  void OnLateFrame() override;
  void OnDisabled() override;

 private:
  // Lets what stands before the picture be touched, where the resting camera lets its things.
  void TakeTouchesOf(const rt::Camera& resting);

  struct Resting {
    rt::Ref<rt::Camera> camera;
    int cullingMask;
  };
  std::vector<Resting> _resting;
  rt::Ref<rt::Component> _raycaster;  // of the front camera, where that has none itself
};

// Blurs a texture into destRT.
class MaterialFrameBlurEffect : public MaskBlur {
  RT_OBJECT(MaterialFrameBlurEffect)
  static constexpr const char* ShaderName = MaskBlurEffect::ShaderName;
  MaterialFrameBlurEffect() : MaskBlur(2, 3, 1) {}
  Target destRT;
  rt::Ref<rt::Texture> sourceTex;

  void OnTexBlur(const rt::Ref<rt::Texture>& source, const Target& destination);

 protected:
  void OnEnabled() override;
  void OnDestroyed() override;
};

// Like MaskBlurEffect_Layer, with a smoother first step down, and always masked.
class RapidBlurEffect : public SeparableBlur, public rt::IImageEffect, public SharedValues<RapidBlurEffect> {
  RT_OBJECT(RapidBlurEffect)
  static constexpr const char* ShaderName = "LearningEngineShader/Lecture15/RapidBlurEffect";
  RapidBlurEffect() : SeparableBlur(2, 3, 3) {}
  rt::Ref<rt::Shader> CurShader;
  rt::Ref<rt::Material> GetCurMaterial() { return UseMaterial(CurShader); }
  void OnRenderImage(const Target& source, const Target& destination) override;

 protected:
  void OnStarted() override;
  void OnFrame() override;
};

// Averages four diagonal taps, farther out each time. Its shader is "Kestrum/ScreenEffects/ConeBlur"; it disables
// itself when it starts without one that runs.
class Blur : public rt::Behaviour, public rt::IImageEffect {
  RT_OBJECT(Blur)
  int iterations = 1;
  float blurSpread = 0.6f;
  int DownSample = 2;  // the sides are divided by it
  rt::Ref<rt::Shader> blurShader;

  void OnRenderImage(const Target& source, const Target& destination) override;

 protected:
  void OnStarted() override;
  void OnDisabled() override;
};

}  // namespace KestrumPostProcessing
