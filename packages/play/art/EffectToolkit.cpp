#include "play/art/EffectToolkit.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"

RT_CLASS(KestrumEffectToolkit::SfxToolBase, RT_BASES(rt::Behaviour), RT_FIELD(triggerType), RT_FIELD(triggerDelay),
         RT_FIELD(OnComplete), RT_METHOD(Trigger));
RT_CLASS(KestrumEffectToolkit::SfxShake, RT_BASES(KestrumEffectToolkit::SfxToolBase), RT_FIELD(target),
         RT_FIELD(useMainCamera), RT_FIELD(duration), RT_FIELD(strength), RT_FIELD(vibratoVector), RT_FIELD(vibrato),
         RT_FIELD(randomness));
RT_CLASS(KestrumEffectToolkit::EffectAutoRotating, RT_BASES(rt::Behaviour), RT_FIELD(XYZspeed), RT_FIELD(startPos));
RT_CLASS(KestrumEffectToolkit::ModleLookAtCamera, RT_BASES(rt::Behaviour), RT_FIELD(IntAxial), RT_FIELD(LookAtCamera));
RT_CLASS(KestrumEffectToolkit::UV_Animation, RT_BASES(rt::Behaviour), RT_FIELD(TexName), RT_FIELD(UAnimation),
         RT_FIELD(VAnimation), RT_FIELD(USpeed), RT_FIELD(VSpeed), RT_FIELD(TexName2), RT_FIELD(UAnimation2),
         RT_FIELD(VAnimation2), RT_FIELD(USpeed2), RT_FIELD(VSpeed2), RT_FIELD(m_Material),
         RT_FIELD(_isRenderers).Hidden().With(rt::Serialized));
RT_CLASS(::AlphaMask::AlphaMask, RT_BASES(rt::Component));

namespace KestrumEffectToolkit {
namespace {

struct Shaking {
  rt::Ref<rt::Tween> tween;
  rt::Ref<rt::Transform> node;
  std::shared_ptr<rt::Vector3> offset;
};
std::vector<Shaking> shakes;

void Displace(float sign) {
  for (const auto& [tween, node, offset] : shakes)
    if (node) node->SetLocalPosition(node->GetLocalPosition() + *offset * sign);
}

void ShowShakes() {
  std::erase_if(shakes, [](const Shaking& shake) { return !shake.tween->IsActive(); });
  Displace(1);
}

const rt::MainLoop::OwnStep loopSteps[] = {
    {rt::MainLoop::kLateUpdate, "", {"ShowShakes", &ShowShakes}},
    {rt::MainLoop::kPostLateUpdate, rt::MainLoop::kEndOfFrame, {"HideShakes", [] { Displace(-1); }}}};
const rt::StateReset reset([] { shakes.clear(); });

}  // namespace

void SfxToolBase::OnStarted() {
  if (triggerDelay <= 0) Trigger();
}

void SfxToolBase::OnFrame() {
  if (triggerType != TriggerType::Automatic || _time >= triggerDelay) return;
  _time += rt::Time::GetDeltaTime();
  if (triggerDelay <= _time) Trigger();
}

void SfxShake::Trigger() {
  if (_tween) _tween->Kill();
  const rt::Ref<rt::Camera> camera = useMainCamera ? rt::Camera::GetMain() : nullptr;
  const rt::Ref<rt::Transform> node = camera ? camera->GetTransform() : target;
  if (!node) return rt::Log("找不到可震动的对象");
  const auto offset = std::make_shared<rt::Vector3>();
  _tween = rt::Tweens::Shake([] { return rt::Vector3(); }, [offset](rt::Vector3 next) { *offset = next; }, duration,
                             {vibratoVector * strength, vibrato, randomness});
  _tween->SetTarget(node)->OnComplete({rt::WeakRef(this), &SfxShake::Complete});
  shakes.push_back({_tween, node, offset});
}

void EffectAutoRotating::OnFrame() {
  const rt::Vector3 step = XYZspeed * rt::Time::GetDeltaTime();
  GetTransform()->Rotate(rt::Vector3::Right(), step.x);
  GetTransform()->Rotate(rt::Vector3::Up(), step.y);
  GetTransform()->Rotate(rt::Vector3::Forward(), step.z);
}

void ModleLookAtCamera::OnCreated() {
  if (!LookAtCamera) LookAtCamera = rt::Camera::GetMain();
}

void ModleLookAtCamera::OnFrame() {
  if (!LookAtCamera) return;
  const rt::Vector3 own = GetTransform()->GetPosition();
  rt::Vector3 point = LookAtCamera->GetTransform()->GetPosition();
  if (IntAxial == ModleLookAtCameraAxis::X轴) point.x = own.x;
  if (IntAxial == ModleLookAtCameraAxis::Y轴) point.y = own.y;
  if (IntAxial == ModleLookAtCameraAxis::Z轴) point.z = own.z;
  GetTransform()->LookAt(point);
}

// The fields of one of the two textures.
struct UV_Animation::Layer {
  struct Axis {
    bool scrolls;
    float speed, &offset, &fixed;

    void Step() const {
      if (scrolls) {
        offset += speed * rt::Time::GetDeltaTime();
        offset += offset > 1 ? -1 : offset < -1 ? 1 : 0;
      } else if (speed != fixed) {
        offset = fixed = speed;
      }
    }
  };
  const std::string& name;
  Axis u, v;
};

std::array<UV_Animation::Layer, 2> UV_Animation::GetLayers() {
  return {Layer{TexName, {UAnimation, USpeed, m_offset.x, n_offset.x}, {VAnimation, VSpeed, m_offset.y, n_offset.y}},
          Layer{TexName2,
                {UAnimation2, USpeed2, m_offset2.x, n_offset2.x},
                {VAnimation2, VSpeed2, m_offset2.y, n_offset2.y}}};
}

void UV_Animation::OnStarted() {
  n_offset = {USpeed, VSpeed};
  n_offset2 = {USpeed2, VSpeed2};
  const auto renderer = GetComponent<rt::Renderer>();
  _isRenderers |= !m_Material;
  if (renderer && _isRenderers) m_Material = renderer->GetMaterial();
  // The picture of a sprite ends at its edges.
  if (const auto sprite = rt::Cast<rt::SpriteRenderer>(renderer); sprite && sprite->sprite)
    sprite->sprite->GetTexture()->SetWrapMode(rt::WrapMode::Repeat);
  for (const auto& [name, u, v] : GetLayers()) {
    if (!m_Material || !m_Material->HasProperty(name)) continue;
    if (!u.scrolls) u.offset = m_Material->GetTextureOffset(name).x;
    if (!v.scrolls) v.offset = m_Material->GetTextureOffset(name).y;
  }
}

void UV_Animation::OnFrame() {
  if (!m_Material) {
    m_Material = nullptr;
    return;
  }
  for (const auto& [name, u, v] : GetLayers()) {
    if (u.speed == 0 && v.speed == 0) continue;
    u.Step();
    v.Step();
    if (m_Material->HasProperty(name)) m_Material->SetTextureOffset(name, {u.offset, v.offset});
  }
}

}  // namespace KestrumEffectToolkit
