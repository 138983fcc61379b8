#pragma once
#include "engine/render/Renderer.h"

namespace rt {

enum class ParticleStopBehavior { StopEmittingAndClear, StopEmitting };
RT_ENUM(ParticleStopBehavior, StopEmittingAndClear, StopEmitting)
// Each particle carries two vectors for code and shaders; they begin as zero and are the mesh's coordinates 2 and 3.
enum class ParticleCustomData { Custom1, Custom2 };
RT_ENUM(ParticleCustomData, Custom1, Custom2)

// Sends out small pictures that fly off along its forward axis, age and vanish. They move in the world by themselves,
// wherever their sender goes, once a frame before the cameras draw.
//
//   auto sparks = object->AddComponent<rt::ParticleSystem>();  sparks->isLooping = false;  sparks->rate = 50;
class ParticleSystem : public Renderer {
  RT_OBJECT(ParticleSystem)
 public:
  ParticleSystem();

  float duration = 5;  // of one pass, in seconds
  bool isLooping = true;
  bool playOnStart = true;  // whenever it is enabled
  float rate = 10;          // particles a second
  int burst = 0;            // so many at once when a pass begins
  int maxParticles = 1000;
  float spread = 25;  // the largest angle from the forward axis, in degrees
  float radius = 0;   // they begin within this distance
  float lifetime = 5;
  float speed = 5;
  float size = 1;
  Color startColor = Color::White(), endColor = Color::White();
  float gravityFactor = 0;
  // They bounce off colliders, and components on both objects hear of it as IParticleListener.
  bool collides = false;
  float bounce = 1;  // the part of the speed that is left

  // Ends a pause, and begins a pass unless one is under way.
  void Play(bool withChildren = true);
  // Holds the time, and every particle where it is.
  void Pause(bool withChildren = true);
  // Sends out no more. What flies goes on, also after a pause, unless it is cleared.
  void Stop(bool withChildren = true, ParticleStopBehavior behavior = ParticleStopBehavior::StopEmitting);
  // Sends out so many at once, playing or not.
  void Emit(int count);
  // Takes away what flies.
  void Clear(bool withChildren = true);
  bool IsPlaying() const { return _isPlaying && !_isPaused; }
  bool IsPaused() const { return _isPaused; }
  // Playing, or something still flies.
  bool IsAlive(bool withChildren = true) const;
  int GetParticleCount() const { return static_cast<int>(_particles.size()); }
  // One vector for each particle, the oldest first. Setting leaves out what is too much, and keeps what is missing.
  void GetCustomData(std::vector<Vector4>& data, ParticleCustomData stream) const;
  void SetCustomData(std::span<const Vector4> data, ParticleCustomData stream);

  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;

  // The main loop calls it.
  static void StepAll();

 protected:
  void Enter() override;
  void Leave() override;

 private:
  struct Particle {
    Vector3 position, velocity;
    float age;
    std::array<Vector4, 2> custom{};
  };
  template <class Call>
  void ForAll(bool withChildren, Call call) const;
  void Step(float seconds);
  void EmitDue(float seconds);
  void Move(float seconds);
  void Hit(Particle& particle, float seconds, std::vector<Ref<SceneObject>>& others) const;
  void TellOf(const std::vector<Ref<SceneObject>>& others);
  void FillMesh();

  std::vector<Particle> _particles;  // the oldest first
  bool _isPlaying = false, _isPaused = false;
  bool _hasCustomData = false;
  float _time = 0;  // in the pass
  float _due = 0;   // the part of a particle that is to come
  Ref<Mesh> _mesh;
  bool _isMeshStale = true;
  // They only serve FillMesh, and are kept for their memory.
  struct {
    std::vector<Vector3> positions;
    std::vector<Vector2> uvs, ways;
    std::vector<Color32> colors;
    std::vector<Vector4> custom;
  } _vertices;
};

}  // namespace rt
