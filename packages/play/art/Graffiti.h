#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::Art {

// Shows the strokes of a drawing one after another, films them over white, and gives that picture to the materials of
// the results as "_MaskTex" (see the shader "Kestrum/Art/Graffiti"). Disabled, it takes the strokes back from the last,
// also while it is hidden.
class GraffitiTextureAnimation : public rt::Behaviour {
  RT_OBJECT(GraffitiTextureAnimation)
  std::vector<rt::Ref<rt::SceneObject>> GraffitiObjects;  // the strokes, in the object's own unit square
  std::vector<rt::Ref<rt::SceneObject>> ResultsObjects;
  float Doodletime = 0.5f;  // seconds before each stroke
  rt::Ref<rt::RenderTexture> GraffitiRT;
  bool isAnimation = false;
  rt::Ref<rt::SceneObject> CameraGo;

 protected:
  void OnEnabled() override;
  void OnLateFrame() override;  // films the square as large as its object has become
  void OnDisabled() override;

 private:
  void SetRenterTexture();
  rt::Routine SetMaterials();
  void BeginStrokes();
  void TakeStep();

  size_t _step = 0;  // the strokes that have been shown, or taken back
};

// Draws a texture through a material once, whenever it is enabled, and shows the result on its object.
class SaveMaterialResults : public rt::Behaviour {
  RT_OBJECT(SaveMaterialResults)
  rt::Ref<rt::Material> ProcessingMaterial;
  rt::Ref<rt::RenderTexture> ResultsRT;
  rt::Ref<rt::Texture2D> SourceTex;
  rt::Ref<rt::Texture> ResultsTex;

  void OnRenderTexProcessing(const rt::Ref<rt::Texture>& source);
  // Returns a readable copy, or none for none. The render texture becomes the active target.
  static rt::Ref<rt::Texture2D> getTexture2d(const rt::Ref<rt::RenderTexture>& texture);

 protected:
  void OnEnabled() override;
};

}  // namespace Kestrum::Nimbo::Art
