/*
 * Pours a fixed set of pooled particles by launching them in turn, one per interval. ResetGame
 * configures the particles, hands the look of the liquid to the shader and makes a new launch
 * routine. That routine is kept while the pouring is stopped or the tap is hidden, so that a later
 * start resumes it at the same particle. Once the controller rests for good, it gives up the
 * routine, the particles, the pool and their parent.
 */
#include "play/water/WaterController.h"

#include "engine/core/Describe.h"
#include "engine/scene/Layers.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Waits.h"

namespace Kestrum::Nimbo::Water2D {

RT_CLASS(WaterController, RT_BASES(rt::Behaviour), RT_FIELD(loopTime), RT_FIELD(imageController), RT_FIELD(waterPfb),
         RT_FIELD(setting), RT_METHOD(ResetGame), RT_METHOD(StopPourWater), RT_METHOD(ContinuePourWater),
         RT_PROPERTY(WaterParent));

namespace {

// Every second particle strays a little to the other side. In an exact line, they would stand like a pole.
constexpr float kStray = 0.001f;

// The shader has room for ten liquids, of which the first is used.
template <class T>
std::vector<T> FirstOfTen(T first, T unused) {
  // A cutoff of 0.5 becomes 0.5 followed by nine times -1.
  std::vector<T> values(10, unused);
  values[0] = first;
  return values;
}

}  // namespace

void WaterController::OnStarted() {
  if (setting.playOnAwake) ResetGame();
}

void WaterController::OnEnabled() {
  if (!_isStopped) ContinuePourWater();
}

// One that was never shown may have its particles as well.
void WaterController::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  // A rest that is not for good keeps the routine and the particles, which OnEnabled needs to go
  // on.
  if (!forGood) return;
  _pourIEnumerator = nullptr;  // It holds the controller.
  _pouring = nullptr;
  waterList.clear();
  if (_waterPool) _waterPool->Destroy();
  if (_waterParent) rt::Destroy(_waterParent->GetSceneObject());
}

void WaterController::ResetGame() {
  StopAllRoutines();
  // Dropped before CreateParticles, which can throw: ContinuePourWater then finds no old routine
  // to start.
  _pourIEnumerator = nullptr;
  CreateParticles();
  if (imageController && setting.mode == WaterMode::Refracting) SetShaderArrays();
  _pourIEnumerator = Launch(0);
  ContinuePourWater();
}

void WaterController::StopPourWater() {
  _isStopped = true;
  if (_pourIEnumerator) StopRoutine(_pourIEnumerator);
}

void WaterController::ContinuePourWater() {
  // Cleared before the early return, so that a hidden tap pours once OnEnabled runs.
  _isStopped = false;
  // A hidden one goes on when it is shown. Each start of one that pours would launch a particle out of its turn.
  if (!GetSceneObject()->GetActiveInHierarchy() || (_pouring && _pouring->IsRunning())) return;
  if (_pourIEnumerator) _pouring = StartRoutine(_pourIEnumerator);
}

rt::Ref<rt::Transform> WaterController::GetWaterParent() {
  if (_waterParent) return _waterParent;
  // The instance ID keeps the particles of several taps apart.
  std::string name = fmt::format("Water2DParticlesID_{}", GetSceneObject()->GetInstanceID());
  for (const auto& root : rt::SceneManager::GetActiveScene()->GetRootObjects())
    if (root->GetName() == name) _waterParent = root->GetTransform();
  if (!_waterParent) _waterParent = rt::New<rt::SceneObject>(name)->GetTransform();
  return _waterParent;
}

void WaterController::CreateParticles() {
  const int layer = rt::Layers::GetNumber(setting.particle.layerStr);
  if (layer < 0) throw rt::ArgumentException("No layer is named '" + setting.particle.layerStr + "'", "layerStr");
  if (!_waterPool) _waterPool.emplace(waterPfb);
  const size_t count = std::max(setting.particleCount, 0);
  // Destroyed particles go first, so that the pool replaces them. If 3 of 200 are gone, 197 stay
  // and 3 are popped; if the count is then lowered to 50, the last 150 go back to the pool.
  std::erase_if(waterList, [](const rt::Ref<Water>& water) { return !water; });
  while (waterList.size() < count) waterList.push_back(_waterPool->Pop());
  for (size_t i = count; i < waterList.size(); ++i) _waterPool->Push(waterList[i]);
  waterList.resize(count);
  // The loop runs over a copy, so it stays valid even if waterList changes while the particles are
  // deactivated and moved to their parent.
  for (const rt::Ref<Water>& water : std::vector(waterList))
    water->SetOption(GetWaterParent(), setting.particle, {setting.GetColor(), setting.refracting.fresnelColor}, layer);
}

void WaterController::SetShaderArrays() {
  const Refracting& look = setting.refracting;
  const rt::Color rim = look.fresnelColor;
  rt::ShaderValues& values = imageController->waterRenderer->GetMaterial()->values;
  values.Set("_fresnels", FirstOfTen<rt::Vector4>({rim.r, rim.g, rim.b, rim.a}, {0, 0, 0, 1}));
  // CameraFollower takes the presence of this value as the sign that the tap has poured, and keeps
  // the water's renderer off without it.
  values.Set("_cutoffs", FirstOfTen(look.cutAlpha, -1.0f));
  values.Set("_multipliers", FirstOfTen(look.intensity, -1.0f));
}

// With 200 particles and 0.05 seconds between them, a pass takes about 10 seconds, after which the
// next pass launches the same particles again, also those still alive.
rt::Routine WaterController::Launch(float delay) {
  co_yield rt::WaitSeconds(delay);
  const auto interval = rt::WaitSeconds(setting.intervalTime);
  const size_t count = waterList.size();
  const rt::Vector3 velocity = -GetTransform()->GetUp() * setting.particle.speed;
  const rt::Vector3 stray = GetTransform()->GetRight() * kStray;
  // Without the check for 0 particles, an endless pour would loop here without ever yielding.
  for (int64_t pass = 0; count > 0 && (pass < loopTime || loopTime == -1); ++pass) {
    for (size_t i = 0; i < count; ++i) {
      // The list can shrink or lose a particle during the waits; such a turn launches nothing but
      // still takes its interval. The position is read anew each time, so a moved tap pours from
      // its new place.
      if (rt::Ref<Water> water = i < waterList.size() ? waterList[i] : nullptr)
        water->Inital(GetTransform()->GetPosition(), i % 2 ? velocity + stray : velocity - stray);
      co_yield interval;
    }
  }
}

}  // namespace Kestrum::Nimbo::Water2D
