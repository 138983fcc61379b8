#pragma once
#include "engine/graphics/Image.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"

namespace KestrumEffectToolkit {

// Writes what a camera sees, frame by frame, as PNG files with transparency: folder/<object's name>/0001.png and on.
// Colours are as seen over black, which whoever shows such frames may count on.
// Time moves at the frame rate meanwhile, however long writing takes. After the last frame it destroys its object.
class ParticleExporterFrame : public rt::Behaviour {
  RT_OBJECT(ParticleExporterFrame)
  std::string folder = "PNG_Animations";
  int frameRate = 25;
  float frameCount = 100;
  bool screenresolution = false;  // frames have the screen's size in place of the two below
  int screenWidth = 960, screenHeight = 640;
  rt::Ref<rt::Camera> tagerCamera;

 protected:
  void OnStarted() override;
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  rt::Routine Capture();
  void FollowTarget();
  rt::Image RenderOver(rt::Color background);

  std::string realFolder;
  float originaltimescaleTime = 1, currentTime = 0;
  bool over = false;
  int currentIndex = 0;
  rt::Ref<rt::Camera> exportCamera;
  std::optional<int> _frameRateBefore;
};

}  // namespace KestrumEffectToolkit
