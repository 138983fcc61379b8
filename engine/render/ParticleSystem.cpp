#include "engine/render/ParticleSystem.h"

#include <bit>

#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/math/Random.h"
#include "engine/physics/Physics.h"
#include "engine/scene/ParticleListener.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

const MainLoop::OwnStep loopStep(MainLoop::kPostLateUpdate, "Render", {"Particles", &ParticleSystem::StepAll});

constexpr float kShortestPass = 0.01f;
constexpr int kMostParticles = 100000;  // of one system, whatever content asks for
constexpr float kWidestCone = 60;

// A direction that is off the forward axis by up to so many degrees. In a cone most are near the axis, to which hearts
// and stars are tuned; wider ones spread evenly to all sides.
Vector3 ChooseDirection(float spread) {
  if (!(spread > kWidestCone)) {
    const Vector2 aside = Random::InsideUnitSphere().XY() * std::tan(std::max(0.f, spread) * kDegToRad);
    return Vector3{aside.x, aside.y, 1}.Normalized();
  }
  const float ahead = Random::Range(std::cos(std::min(spread, 180.f) * kDegToRad), 1.f);
  const float turn = Random::Range(0.f, 2 * kPi), aside = std::sqrt(1 - ahead * ahead);
  return {aside * std::cos(turn), aside * std::sin(turn), ahead};
}

std::vector<ParticleSystem*> active;

}  // namespace

ParticleSystem::ParticleSystem() {
  static Ref<Material> common;
  if (!common) common = New<Material>(Shader::Find("Particles/Default"));
  SetSharedMaterial(common);
}

template <class Call>
void ParticleSystem::ForAll(bool withChildren, Call call) const {
  if (!withChildren) return call(const_cast<ParticleSystem&>(*this));
  for (const Ref<ParticleSystem>& system : GetComponentsInChildren<ParticleSystem>(true)) call(*system);
}

void ParticleSystem::Play(bool withChildren) {
  ForAll(withChildren, [](ParticleSystem& system) {
    const bool goesOn = std::exchange(system._isPaused, false);
    // After its burst, a pass without a rate has nothing more to send.
    const bool isOver = !goesOn && !system.isLooping && !(system.rate > 0) && system._time > 0;
    if ((system._isPlaying && !isOver) || !system.IsActiveAndEnabled()) return;
    system._isPlaying = true;
    system._time = system._due = 0;
  });
}
void ParticleSystem::Pause(bool withChildren) {
  ForAll(withChildren, [](ParticleSystem& system) { system._isPaused = system.IsAlive(false); });
}
void ParticleSystem::Stop(bool withChildren, ParticleStopBehavior behavior) {
  ForAll(withChildren, [](ParticleSystem& system) { system._isPlaying = system._isPaused = false; });
  if (behavior == ParticleStopBehavior::StopEmittingAndClear) Clear(withChildren);
}
void ParticleSystem::Clear(bool withChildren) {
  ForAll(withChildren, [](ParticleSystem& system) {
    system._particles.clear();
    system._isMeshStale = true;
  });
}
bool ParticleSystem::IsAlive(bool withChildren) const {
  bool isAlive = false;
  ForAll(withChildren, [&](ParticleSystem& system) { isAlive |= system._isPlaying || !system._particles.empty(); });
  return isAlive;
}

void ParticleSystem::GetCustomData(std::vector<Vector4>& data, ParticleCustomData stream) const {
  data.clear();
  for (const Particle& particle : _particles) data.push_back(particle.custom.at(size_t(stream)));
}
void ParticleSystem::SetCustomData(std::span<const Vector4> data, ParticleCustomData stream) {
  for (size_t i = 0; i < std::min(data.size(), _particles.size()); ++i)
    _particles[i].custom.at(size_t(stream)) = data[i];
  _isMeshStale = _hasCustomData = true;
}

void ParticleSystem::Enter() {
  Renderer::Enter();
  active.push_back(this);
  if (playOnStart) Play(false);
}
void ParticleSystem::Leave() {
  std::erase(active, this);
  Stop(false);
  Clear(false);
  Renderer::Leave();
}

void ParticleSystem::StepAll() {
  float seconds = Time::GetDeltaTime();
  if (seconds <= 0) return;
  // Listeners may add and remove systems.
  std::vector<Ref<ParticleSystem>> systems(active.begin(), active.end());
  for (const Ref<ParticleSystem>& system : systems) {
    if (system && system->IsActiveAndEnabled()) system->Step(seconds);
  }
}

void ParticleSystem::Step(float seconds) {
  if (_isPaused || !IsAlive(false)) return;
  _isMeshStale = true;
  Move(seconds);
  EmitDue(seconds);
}

void ParticleSystem::EmitDue(float seconds) {
  float pass = duration > kShortestPass ? duration : kShortestPass;
  while (_isPlaying) {
    if (_time == 0) Emit(burst);
    float part = std::min(seconds, std::max(pass - _time, 0.f));
    _due += part * std::max(rate, 0.f);
    int count = ToInt(std::min(_due, static_cast<float>(std::max(maxParticles, 0))));
    _due -= std::floor(_due);
    Emit(count);
    _time += part;
    seconds -= part;
    if (_time < pass) return;
    _time = 0;
    if (!isLooping) _isPlaying = false;
    if (seconds <= 0) return;
  }
}

void ParticleSystem::Emit(int count) {
  if (!IsActiveAndEnabled()) return;
  _isMeshStale = true;
  const Transform& place = *GetTransform();
  if (!(lifetime > 0)) return;
  for (; count > 0 && GetParticleCount() < std::min(maxParticles, kMostParticles); --count) {
    const Vector3 velocity = place.GetRotation() * ChooseDirection(spread) * speed;
    _particles.push_back({place.GetPosition() + Random::InsideUnitSphere() * radius, velocity, 0});
  }
}

void ParticleSystem::Move(float seconds) {
  Vector3 fall = Physics::GetGravity() * (gravityFactor * seconds);
  std::vector<Ref<SceneObject>> others;
  for (Particle& particle : _particles) {
    particle.age += seconds;
    particle.velocity += fall;
    if (collides) Hit(particle, seconds, others);
    particle.position += particle.velocity * seconds;
  }
  std::erase_if(_particles, [&](const Particle& particle) { return !(particle.age < lifetime); });
  TellOf(others);
}

void ParticleSystem::Hit(Particle& particle, float seconds, std::vector<Ref<SceneObject>>& others) const {
  Ray way = Ray::Towards(particle.position, particle.velocity);
  std::optional<RayHit> hit;
  for (const RayHit& each : Physics::RaycastAll(way, particle.velocity.Magnitude() * seconds + size / 2)) {
    if (!each.collider->GetIsTrigger() && (!hit || each.distance < hit->distance)) hit = each;
  }
  if (!hit) return;
  particle.velocity = (particle.velocity - hit->normal * (2 * Dot(particle.velocity, hit->normal))) * bounce;
  Ref<SceneObject> other = hit->transform->GetSceneObject();
  if (std::find(others.begin(), others.end(), other) == others.end()) others.push_back(other);
}

void ParticleSystem::TellOf(const std::vector<Ref<SceneObject>>& others) {
  auto tell = [](const Ref<SceneObject>& object, const Ref<SceneObject>& other) {
    if (!object) return;
    for (auto& listener : object->GetComponents<IParticleListener>()) {
      Guarded(
          [&] {
            if (listener) listener->OnParticleHit(other);
          },
          listener.GetObject());
    }
  };
  Ref<SceneObject> own = GetSceneObject();
  for (const Ref<SceneObject>& other : others) {
    tell(other, own);
    tell(own, other);
  }
}

Bounds ParticleSystem::GetBounds() const {
  if (_particles.empty()) return {GetTransform()->GetPosition(), {}};
  Bounds bounds{_particles[0].position, {}};
  for (const Particle& particle : _particles) bounds.Encapsulate(particle.position);
  bounds.extents += Vector3::One() * (size * 0.7072f);
  return bounds;
}

void ParticleSystem::CollectDraws(std::vector<RendererDraw>& draws) {
  Ref<Material> material = GetSharedMaterial();
  if (_particles.empty() || !material) return;
  if (std::exchange(_isMeshStale, false)) FillMesh();
  draws.push_back({_mesh, 0, material, Matrix4x4::Identity(), nullptr});
}

void ParticleSystem::FillMesh() {
  // Four corners at the same place; the shader moves them apart on the camera's plane.
  static constexpr Vector2 corners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  constexpr int kCorners = int(std::size(corners));
  if (!_mesh) _mesh = New<Mesh>();
  // The mesh only grows; the places that it has to spare hold the last particle without any size.
  const int count = GetParticleCount();
  const int places = std::max(int(std::bit_ceil(_particles.size())), _mesh->GetVertexCount() / kCorners);
  auto& [positions, uvs, ways, colors, custom] = _vertices;
  positions.clear();
  uvs.clear();
  ways.clear();
  colors.clear();
  for (int i = 0; i < places; ++i) {
    const Particle& particle = _particles[std::min(i, count - 1)];
    const Color32 color = Lerp(startColor, endColor, particle.age / lifetime).To32();
    for (Vector2 corner : corners) {
      positions.push_back(particle.position);
      uvs.push_back(corner);
      ways.push_back((corner - Vector2{0.5f, 0.5f}) * (i < count ? size : 0));
      colors.push_back(color);
    }
  }
  const bool hasGrown = _mesh->GetVertexCount() != places * kCorners;
  _mesh->SetVertices(positions);
  _mesh->SetUVs(0, uvs);
  _mesh->SetUVs(1, ways);
  for (int stream = 0; _hasCustomData && stream < 2; ++stream) {
    custom.clear();
    for (int i = 0; i < places; ++i)
      custom.insert(custom.end(), kCorners, _particles[std::min(i, count - 1)].custom[stream]);
    _mesh->SetUVs(2 + stream, custom);
  }
  _mesh->SetColors(colors);
  if (!hasGrown) return;
  std::vector<int> triangles;
  for (int first = 0; first < places * kCorners; first += kCorners)
    for (int corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(first + corner);
  _mesh->SetTriangles(triangles);
}

RT_CLASS(ParticleSystem, RT_BASES(Renderer), RT_FIELD(duration), RT_FIELD(isLooping), RT_FIELD(playOnStart),
         RT_FIELD(rate), RT_FIELD(burst), RT_FIELD(maxParticles), RT_FIELD(spread), RT_FIELD(radius),
         RT_FIELD(lifetime), RT_FIELD(speed), RT_FIELD(size), RT_FIELD(startColor), RT_FIELD(endColor),
         RT_FIELD(gravityFactor), RT_FIELD(collides), RT_FIELD(bounce), RT_CALL(Play), RT_CALL(Play, bool),
         RT_CALL(Pause), RT_CALL(Pause, bool), RT_CALL(Stop), RT_CALL(Stop, bool), RT_CALL(Clear), RT_CALL(Clear, bool),
         RT_METHOD(Emit), RT_METHOD(IsPlaying), RT_CALL(IsAlive));

}  // namespace rt
