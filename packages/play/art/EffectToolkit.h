#pragma once
#include "engine/graphics/Material.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/tween/Tween.h"

// Small movements that artists put on objects.
namespace KestrumEffectToolkit {

// An effect that goes off once. Without a delay that is when it starts, whatever its type; with one, an automatic
// effect goes off that long after each time it is enabled.
class SfxToolBase : public rt::Behaviour {
  RT_OBJECT(SfxToolBase)
  enum class TriggerType { Automatic, Manual };
  RT_NESTED_ENUM(TriggerType, Automatic, Manual)

  TriggerType triggerType = TriggerType::Automatic;
  float triggerDelay = 0;
  rt::Ref<rt::AuthoredEvent<>> OnComplete = rt::New<rt::AuthoredEvent<>>();

  virtual void Trigger() = 0;

 protected:
  void OnStarted() override;
  void OnFrame() override;
  void OnEnabled() override { _time = 0; }
  void OnDestroyed() override { OnComplete->RemoveAllListeners(); }

 private:
  float _time = 0;
};

// Shakes an object or the main camera, which is beside its place only while it is drawn: what else moves or copies it
// finds it as if nothing shook.
class SfxShake : public SfxToolBase {
  RT_OBJECT(SfxShake)
  rt::Ref<rt::Transform> target;
  bool useMainCamera = false;
  float duration = 0, strength = 0;
  rt::Vector3 vibratoVector = rt::Vector3::One();  // each axis's share of the strength
  int vibrato = 0;
  float randomness = 0;

  void Trigger() override;

 private:
  void Complete() { OnComplete->Invoke(); }
  rt::Ref<rt::Tween> _tween;
};

class EffectAutoRotating : public rt::Behaviour {
  RT_OBJECT(EffectAutoRotating)
  rt::Vector3 XYZspeed;  // degrees a second about the object's own axes
  rt::Vector3 startPos;  // content may set it; nothing reads it

 protected:
  void OnFrame() override;
};

// The axis about which a model turns: x, y, z, or all three.
enum class ModleLookAtCameraAxis { X轴, Y轴, Z轴, XYZ轴 };
RT_ENUM(ModleLookAtCameraAxis, X轴, Y轴, Z轴, XYZ轴)

// Keeps its object turned towards a camera, by default the main one. It is for models: pictures are seen from behind,
// and authors may have flipped them for that.
class ModleLookAtCamera : public rt::Behaviour {
  RT_OBJECT(ModleLookAtCamera)
  ModleLookAtCameraAxis IntAxial = ModleLookAtCameraAxis::Y轴;
  rt::Ref<rt::Camera> LookAtCamera;

 protected:
  void OnCreated() override;
  void OnFrame() override;
};

// Scrolls two textures of a material. On an axis that does not scroll, a changed speed is taken as the offset itself. A
// texture whose two speeds are 0 is left alone.
class UV_Animation : public rt::Behaviour {
  RT_OBJECT(UV_Animation)
  std::string TexName = "_MainTex", TexName2 = "_Mask";
  bool UAnimation = true, VAnimation = true, UAnimation2 = true, VAnimation2 = true;
  float USpeed = 0, VSpeed = 0, USpeed2 = 0, VSpeed2 = 0;
  rt::Ref<rt::Material> m_Material;  // by default the renderer's own

 protected:
  void OnStarted() override;
  void OnFrame() override;

 private:
  struct Layer;
  std::array<Layer, 2> GetLayers();
  bool _isRenderers = false;  // nobody chose the material: a copy takes that of its own renderer
  rt::Vector2 m_offset, m_offset2;
  rt::Vector2 n_offset, n_offset2;  // the speeds that were last taken as offsets
};

}  // namespace KestrumEffectToolkit

namespace AlphaMask {

// Marks an object for others to find.
class AlphaMask : public rt::Component {
  RT_OBJECT(AlphaMask)
};

}  // namespace AlphaMask
