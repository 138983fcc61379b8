#include "play/mini-parts/PlaneFog.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/tasks/Waits.h"

namespace App::Main::TinyModule::PlaneFog {

RT_CLASS(PlaneFogUnit, RT_BASES(rt::Behaviour), RT_FIELD(m_InnerRadius).Hidden().With(rt::Serialized),
         RT_FIELD(m_FadeRadius).Hidden().With(rt::Serialized), RT_PROPERTY(InnerRadius), RT_PROPERTY(FadeRadius));
RT_CLASS(PlaneFogManager, RT_BASES(rt::Behaviour), RT_FIELD(m_ShowOnEnable).Hidden().With(rt::Serialized),
         RT_FIELD(m_FogShader).Hidden().With(rt::Serialized), RT_FIELD(m_FogTextureWidth).Hidden().With(rt::Serialized),
         RT_FIELD(m_FogTextureHeight).Hidden().With(rt::Serialized), RT_FIELD(m_MapSize).Hidden().With(rt::Serialized),
         RT_FIELD(m_FogColor).Hidden().With(rt::Serialized), RT_PROPERTY(FogTextureWidth),
         RT_PROPERTY(FogTextureHeight), RT_PROPERTY(MapSize), RT_PROPERTY(FogColor), RT_METHOD(Show), RT_METHOD(Hide));

namespace {

constexpr int kUnitsInPass = 8;

std::vector<PlaneFogManager*> managers;  // The first is the instance.
std::vector<PlaneFogUnit*> m_Units;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  managers.clear();
  m_Units.clear();
});

bool IsInstance(const PlaneFogManager* manager) { return !managers.empty() && managers.front() == manager; }

// The first unit of a pass goes into all slots, so that those that stay free repeat it.
void SetSlot(std::vector<rt::Vector4>& table, int slot, rt::Vector2 value) {
  rt::Vector4& entry = table[slot / 2];
  if (slot == 0)
    std::ranges::fill(table, rt::Vector4{value.x, value.y, value.x, value.y});
  else
    entry =
        slot % 2 ? rt::Vector4{entry.x, entry.y, value.x, value.y} : rt::Vector4{value.x, value.y, entry.z, entry.w};
}

}  // namespace

void PlaneFogUnit::OnEnabled() { PlaneFogManager::Register(this); }
void PlaneFogUnit::OnDisabled() { PlaneFogManager::Unregister(this); }

rt::Ref<PlaneFogManager> PlaneFogManager::GetInstance() { return managers.empty() ? nullptr : managers.front(); }
void PlaneFogManager::Register(PlaneFogUnit* unit) { m_Units.push_back(unit); }
void PlaneFogManager::Unregister(PlaneFogUnit* unit) { std::erase(m_Units, unit); }

void PlaneFogManager::OnCreated() {
  managers.push_back(this);
  if (!IsInstance(this)) StartRoutine(GiveWay());
  m_FogMaterial = rt::New<rt::Material>(m_FogShader ? m_FogShader : rt::Shader::Find("PlaneFog/Clear"));
  m_FogTextureFormat = rt::GraphicsCapabilities::Get().drawsIntoR8 ? rt::TextureFormat::R8 : rt::TextureFormat::RGBA8;
}

// By then, what is destroyed in this frame has gone.
rt::Routine PlaneFogManager::GiveWay() {
  co_yield rt::New<rt::WaitForEndOfFrame>();
  if (IsInstance(this)) co_return;
  rt::Destroy(rt::Ref(this));
  rt::LogError("同一时间只能存在一个 PlaneFogManager");
}

void PlaneFogManager::OnEnabled() {
  if (m_ShowOnEnable || m_IsShow) Show();
}

void PlaneFogManager::OnDestroyed() {
  const bool wasInstance = IsInstance(this);
  Hide();
  std::erase(managers, this);
  const rt::Ref<PlaneFogManager> next = GetInstance();
  if (wasInstance && next && next->m_IsShow) next->Show();
}

// A second manager leaves the first one's fog alone, and only knows whether its own is to be seen.
void PlaneFogManager::Show() {
  m_IsShow = true;
  if (!IsInstance(this)) return;
  ReplaceTexture(nullptr);
  ReplaceTexture(TakeTexture());
  rt::ShaderGlobals::GetKeywords().Enable(Constants::Keyword);
  OnFrame();
}

void PlaneFogManager::Hide() {
  m_IsShow = false;
  if (!IsInstance(this)) return;
  ReplaceTexture(nullptr);
  rt::ShaderGlobals::GetKeywords().Disable(Constants::Keyword);
  rt::ShaderGlobals::GetValues().Remove(Constants::Texture);
}

rt::Ref<rt::RenderTexture> PlaneFogManager::TakeTexture() const {
  return rt::RenderTexture::GetTemporary({m_FogTextureWidth, m_FogTextureHeight, m_FogTextureFormat});
}

void PlaneFogManager::ReplaceTexture(rt::Ref<rt::RenderTexture> texture) {
  if (auto old = std::exchange(m_FogTexture, std::move(texture))) rt::RenderTexture::ReleaseTemporary(old);
}

void PlaneFogManager::OnFrame() {
  if (!m_FogTexture) return;
  if (m_FogTexture->GetWidth() != m_FogTextureWidth || m_FogTexture->GetHeight() != m_FogTextureHeight)
    ReplaceTexture(TakeTexture());
  _commands->SetRenderTarget(m_FogTexture);
  _commands->SetViewport({0, 0, m_FogTextureWidth, m_FogTextureHeight});
  _commands->ClearRenderTarget(false, true, rt::Color::White());
  Execute();

  const float scale = 1.0f / float(m_MapSize);
  const rt::Vector3 middle = GetTransform()->GetPosition();
  rt::ShaderValues& globals = rt::ShaderGlobals::GetValues();
  globals.Set(Constants::Params, rt::Vector4{scale, middle.x, middle.z, 0});
  globals.SetColor(Constants::Color, m_FogColor);
  ClearAroundUnits(scale, middle);
  globals.SetTexture(Constants::Texture, m_FogTexture);
}

void PlaneFogManager::ClearAroundUnits(float scale, rt::Vector3 middle) {
  int slot = 0;
  for (const PlaneFogUnit* unit : m_Units) {
    const rt::Vector3 way = unit->GetTransform()->GetPosition() - middle;
    const rt::Vector2 center{scale * way.x * 0.5f + 0.5f, scale * way.z * 0.5f + 0.5f};
    const rt::Vector2 radii{scale * unit->GetInnerRadius(), scale * unit->GetFadeRadius()};
    const float reach = radii.x + radii.y + 0.5f;
    if (!(std::abs(center.x - 0.5f) < reach && std::abs(center.y - 0.5f) < reach)) continue;
    SetSlot(m_Centers, slot, center);
    SetSlot(m_Radiuses, slot, radii);
    slot = (slot + 1) % kUnitsInPass;
    if (slot == 0) DrawBatch();
  }
  if (slot > 0) DrawBatch();
}

void PlaneFogManager::DrawBatch() {
  m_FogMaterial->values.Set(Constants::Centers, m_Centers);
  m_FogMaterial->values.Set(Constants::Radiuses, m_Radiuses);
  rt::Ref<rt::RenderTexture> next = TakeTexture();
  _commands->Blit(m_FogTexture, next, m_FogMaterial);
  Execute();
  ReplaceTexture(next);
}

void PlaneFogManager::Execute() {
  if (rt::GraphicsDevice::Exists()) rt::GraphicsDevice::Get().Execute(*_commands);
  _commands->Clear();
}

}  // namespace App::Main::TinyModule::PlaneFog
