/*
 * Builds the scene objects of a loaded advert and reports when it is seen or tapped. Make puts a
 * striped picture under a hidden outer object, as a board with a collider or as a canvas element.
 * Once shown, the advert checks in each frame whether its middle is in view, until it has been
 * seen once. Impressions and taps go first to the current network, if there is one, and then to
 * the loader's events.
 */
#include "engine/ads/InGameAd.h"

#include "engine/ads/InGameAdLoader.h"
#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Texture2D.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/ScreenPoint.h"

namespace rt {
namespace {

// Yellow and dark stripes: nobody takes them for a game's own art.
Ref<Texture2D> MakePicture() {
  constexpr int kSize = 32;
  Image image{kSize, kSize, std::vector<Color32>(kSize * kSize)};
  // Column plus row, cut into bands of eight, gives diagonal stripes: column 3 in row 4 makes 7,
  // band 0, yellow; column 5 in row 4 makes 9, band 1, dark.
  for (int i = 0; i < kSize * kSize; ++i)
    image.pixels[i] = (i % kSize + i / kSize) / 8 % 2 ? Color32{60, 60, 60, 255} : Color32{255, 200, 0, 255};
  return New<Texture2D>(image);
}

void MakeBoard(SceneObject& picture, float aspect) {
  // Only the width is scaled: a shape of 6 to 5 becomes 1.2 wide and 1 high. The collider below is
  // scaled along with the picture, so taps meet exactly what is drawn.
  picture.GetTransform()->SetLocalScale({aspect, 1, 1});
  auto material = New<Material>(Shader::Find("Unlit/Texture"));
  material->SetMainTexture(MakePicture());
  picture.AddComponent<MeshFilter>()->mesh = MakeQuad();
  picture.AddComponent<MeshRenderer>()->SetSharedMaterial(material);
  picture.AddComponent<BoxCollider>()->SetSize({1, 1, 0.01f});
}

void MakeElement(SceneObject& picture, float aspect) {
  picture.AddComponent<RawImage>()->SetTexture(MakePicture());
  RectTransform::Of(picture).SetSizeDelta({100 * aspect, 100});
}

}  // namespace

Ref<InGameAd> InGameAd::Make(const Ref<InGameAdLoader>& loader) {
  const AdRequest& request = loader->GetRequest();
  // Only the first shape counts, and a request without shapes throws here.
  const float aspect = float(request.aspectRatios.at(0).x) / float(request.aspectRatios.at(0).y);
  auto object = New<SceneObject>("InGameAd"), picture = New<SceneObject>("Picture");
  // Hidden before the component is added, so the advert cannot count as seen until Show.
  object->SetActive(false);
  picture->GetTransform()->SetParent(object->GetTransform(), false);
  if (request.kind == InGameAdKind::Display3D) {
    MakeBoard(*picture, aspect);
  } else {
    // Called for its effect on the outer object, which has to take its place in a canvas layout.
    RectTransform::Of(*object);
    MakeElement(*picture, aspect);
  }
  Ref<InGameAd> ad = object->AddComponent<InGameAd>();
  ad->_loader = loader;
  return ad;
}

void InGameAd::SetCamera(const Ref<Camera>& camera) { _camera = camera; }

// Judges the middle alone, so an advert that is half off the screen can still count. An element
// without a canvas above it is out of view, and so is a board when there is no camera.
bool InGameAd::IsInView() const {
  const Vector3 middle = GetTransform()->GetPosition();
  if (_loader->GetRequest().kind == InGameAdKind::DisplayCanvas) {
    const Ref<Canvas> canvas = GetComponentInParent<Canvas>();
    const Rect screen{0, 0, float(Screen::Get().width), float(Screen::Get().height)};
    return canvas && screen.Contains(WorldToScreenPoint(canvas->GetEventCamera(), middle));
  }
  const Ref<Camera> camera = _camera ? _camera : Camera::GetMain();
  if (!camera) return false;
  const Vector3 seen = camera->WorldToViewportPoint(middle);
  // A point behind the camera can still land within 0 to 1 on both axes, so the depth is tested
  // too.
  return seen.z > 0 && Rect{0, 0, 1, 1}.Contains(seen.XY());
}

void InGameAd::OnFrame() {
  if (!_loader || _wasSeen || !IsInView()) return;
  // Set before anything is told, so a handler cannot bring about a second impression.
  _wasSeen = true;
  if (auto network = AdNetwork::Get()) network->ReportImpression(_loader->GetRequest().unitId);
  _loader->Impression.Raise(_loader);
}

void InGameAd::OnPointerClick(const Ref<PointerEventData>&) {
  if (!_loader) return;
  if (auto network = AdNetwork::Get()) network->ReportClick(_loader->GetRequest().unitId);
  _loader->Clicked.Raise(_loader);
}

RT_CLASS(InGameAd, RT_BASES(Behaviour, IPointerClickHandler));

}  // namespace rt
