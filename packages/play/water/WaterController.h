#pragma once
#include "play/water/ImageController.h"
#include "play/water/WaterPool.h"

namespace Kestrum::Nimbo::Water2D {

// Pours small 2D bodies from its place, against its up axis. An ImageController draws them as one liquid. ReadyWater.h
// sets all of it up.
class WaterController : public rt::Behaviour {
  RT_OBJECT(WaterController)
  int loopTime = 1;  // how often each particle is launched; -1 pours without end
  rt::Ref<ImageController> imageController;
  rt::Ref<rt::SceneObject> waterPfb;  // the particle's template
  WaterSetting setting;
  std::vector<rt::Ref<Water>> waterList;

  // Takes all particles back and begins to pour, with the settings and in the direction as they are now, also if the
  // tap is turned later. A layer name that nobody knows is an ArgumentException.
  void ResetGame();
  void StopPourWater();
  // Goes on where the pouring was stopped. While it pours, nothing happens.
  void ContinuePourWater();

  // Returns what the particles hang under. It is made when there is none, and destroyed with the controller.
  rt::Ref<rt::Transform> GetWaterParent();
  void SetWaterParent(const rt::Ref<rt::Transform>& parent) { _waterParent = parent; }

 protected:
  void OnStarted() override;
  void OnEnabled() override;
  void Rest(bool forGood) override;

 private:
  void CreateParticles();
  void SetShaderArrays();
  rt::Routine Launch(float delay);

  std::optional<WaterPool> _waterPool;
  rt::Ref<rt::Transform> _waterParent;
  rt::Routine _pourIEnumerator;
  rt::Ref<rt::RunningRoutine> _pouring;
  bool _isStopped = false;  // by the game, not because it was hidden
};

}  // namespace Kestrum::Nimbo::Water2D
