#pragma once
#include "engine/core/Delegate.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/MeshRenderer.h"
#include "engine/tasks/CancelToken.h"
#include "rendering/corvane/physics/SoftBody2D.h"

namespace App::Main::TinyModule {

// A soft bag in the plane. Its outline is a ring of anchor objects, which it moves when the circles inside press on it.
//
//   FlexContainerSimulator bag(anchors, balls);
//   bag.Intialize(1, [&] { isReady = true; });
//   if (isReady) bag.Simulate(rt::Time::GetDeltaTime());      in every frame
class FlexContainerSimulator {
 public:
  struct Config {
    rt::Ref<rt::Transform> trs;
    float weight = 0;   // With 0 the anchor holds its vertex, with 1 it follows it.
    float dynamic = 0;  // goes into the body's `dynamics`
  };

  // Absent anchors and colliders are left out.
  FlexContainerSimulator(const std::vector<Config>& configs, std::vector<rt::Ref<rt::CircleCollider2D>> babyColliders);
  FlexContainerSimulator(const FlexContainerSimulator&) = delete;
  ~FlexContainerSimulator() { Dispose(); }

  // Both build the body on a worker and call back THERE; a failure is logged in place of that. The first fills the
  // outline with triangles and subdivides them `samples` times.
  void Intialize(int samples, rt::Action<> callback, rt::CancelToken token = {});
  // Gives each anchor the nearest vertex of the mesh. One without vertices is an ArgumentException.
  void Intialize(const rt::Ref<rt::MeshFilter>& baseMesh, rt::Action<> callback, rt::CancelToken token = {});
  // Before the body is built, and after Dispose, this is an InvalidOperationException.
  void Simulate(float deltaTime);
  // Waits for a worker that is filling the body or calling back. No callback comes after it.
  void Dispose();

  float GetEdgeCompilance() const { return _edgeCompilance; }
  void SetEdgeCompilance(float value) { _edgeCompilance = std::max(value, kHardest); }
  float GetAreaCompilance() const { return _areaCompilance; }
  void SetAreaCompilance(float value) { _areaCompilance = std::max(value, kHardest); }
  // How much it gives when it is away from where it was built. One that is carried along needs a large value, like 100,
  // and 0 samples: a quick finger would leave points between its anchors behind, and crumple it.
  float GetOriginCompilance() const { return _originCompilance; }
  void SetOriginCompilance(float value) { _originCompilance = std::max(value, kHardest); }
  float GetDamping() const { return _damping; }
  void SetDamping(float value) { _damping = rt::Clamp01(value); }
  // The steps in a second. With more of them a finely divided body keeps more of its stiffness.
  int GetFps() const { return _fps; }
  void SetFps(int value) { _fps = std::clamp(value, 60, 600); }
  // The copy shares the body's arrays, which are good until the next Intialize or Dispose.
  Corvane::Physics::SoftBody2D GetCore() const;

 private:
  static constexpr float kHardest = 0.000001f;
  struct Plan;
  struct Body;
  std::vector<rt::Vector2> GetOutline() const;
  void Build(std::function<Plan()> makePlan, rt::Action<> callback, rt::CancelToken token);
  rt::JobHandle ScheduleCollisions(const rt::JobHandle& dependency) const;

  float _edgeCompilance = 1, _areaCompilance = 0.001f, _originCompilance = 0.001f, _damping = 0.2f;
  int _fps = 60;
  float _timer = 0;
  std::vector<Config> _anchors;
  std::vector<rt::Ref<rt::CircleCollider2D>> _colliders;
  std::vector<rt::Vector3> _circles;  // x, y and radius
  std::shared_ptr<Body> _body;
};

}  // namespace App::Main::TinyModule
