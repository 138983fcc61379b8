#include "engine/animation/Director.h"
#include "engine/device/Screen.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/RectTransform.h"
#include "scene-tools/information-save/Extensions.h"
#include "scene-tools/screen-adapter/ScreenAdapters.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::InformationSave {

using rt::New, rt::Ref, rt::Vector2, rt::Vector3;

struct SnapshotsTest : testing::Test {
  Ref<rt::SceneObject> parent = New<rt::SceneObject>("parent"), object = New<rt::SceneObject>("object");
  Ref<rt::RectTransform> rect = object->AddComponent<rt::RectTransform>();
  SnapshotsTest() { rect->SetParent(parent->GetTransform()); }
  ~SnapshotsTest() { rt::SceneManager::Reset(); }

  // Gives every property a value that depends on n, and moves the parent.
  void Arrange(float n) {
    parent->GetTransform()->SetPositionAndRotation({0, 0, 10 * n}, rt::Quaternion::Euler(0, 0, 10 * n));
    rect->SetAnchors({0.1f * n, 0}, {0.2f * n, 0});
    rect->SetPivot({0.3f * n, 0});
    rect->SetSizeDelta({n, n});
    rect->SetAnchoredPosition3D({n, 0, n});
    rect->SetLocalEulerAngles({0, 0, 20 * n});
    rect->SetLocalScale({n, n, n});
    auto camera = object->GetOrAddComponent<rt::Camera>();
    camera->SetIsOrthographic(n == 1);
    camera->SetOrthographicSize(n);
    camera->SetFieldOfView(30 * n);
    auto box = object->GetOrAddComponent<rt::BoxCollider>();
    box->SetCenter({n, 0, 0});
    box->SetSize({2 * n, 1, 1});
    object->GetOrAddComponent<rt::TrailRenderer>()->time = n;
  }
  // Returns the names of the properties that a preset of that kind brings back.
  template <class Kind>
  std::string Restored() {
    Arrange(1);
    auto presets = object->AddComponent<Kind>();
    presets->Add();
    Arrange(2);
    presets->Set("初始");
    auto camera = object->GetComponent<rt::Camera>();
    auto box = object->GetComponent<rt::BoxCollider>();
    const std::tuple<const char*, float, float> properties[] = {
        {"position", rect->GetPosition().z, 11},
        {"localPosition", rect->GetLocalPosition().z, 1},
        {"anchored", rect->GetAnchoredPosition().x * rect->GetLocalPosition().z, 2},
        {"angles", rect->GetEulerAngles().z, 30},
        {"localAngles", rect->GetLocalEulerAngles().z, 20},
        {"scale", rect->GetLocalScale().x, 1},
        {"rect", rect->GetSizeDelta().x + rect->GetAnchorMin().x + rect->GetAnchorMax().x + rect->GetPivot().x, 1.6f},
        {"lens", camera->GetOrthographicSize() + camera->GetFieldOfView() + camera->GetIsOrthographic(), 32},
        {"box", box->GetCenter().x + box->GetSize().x, 3},
        {"trail", object->GetComponent<rt::TrailRenderer>()->time, 1}};
    std::string names;
    for (auto [name, value, saved] : properties)
      if (std::abs(value - saved) < 1e-3f) names += (names.empty() ? "" : " ") + std::string(name);
    return names;
  }
};

TEST_F(SnapshotsTest, EachKindBringsBackItsPropertiesAndNoOthers) {
  EXPECT_EQ(Restored<Position>(), "position");
  EXPECT_EQ(Restored<LocalPosition>(), "localPosition");
  EXPECT_EQ(Restored<EulerAngles>(), "angles");
  EXPECT_EQ(Restored<LocalEulerAngles>(), "localAngles");
  EXPECT_EQ(Restored<Scale>(), "scale");
  EXPECT_EQ(Restored<PositionEulerAngles>(), "position angles");
  EXPECT_EQ(Restored<LocalPositionEulerAngles>(), "localPosition localAngles");
  EXPECT_EQ(Restored<TransformInfo>(), "position angles scale");
  EXPECT_EQ(Restored<LocalTransformInfo>(), "localPosition localAngles scale");
  EXPECT_EQ(Restored<AnchoredPosition>(), "anchored");
  EXPECT_EQ(Restored<RectTransformInfo>(), "anchored angles scale rect");
  EXPECT_EQ(Restored<CameraInfo>(), "position angles lens");
  EXPECT_EQ(Restored<LocalCameraInfo>(), "localPosition localAngles lens");
  EXPECT_EQ(Restored<JBoxCollider>(), "box");
  EXPECT_EQ(Restored<TrailRendererInfo>(), "trail");
  EXPECT_EQ(AnchoredPositionExtension::GetAnchoredPosition(rect, "初始"), (Vector3{1, 0, 0}));
}

TEST_F(SnapshotsTest, AViewThatIsFittedToTheScreenIsKeptAsDesigned) {
  rt::Screen::Get().SetResolution(480, 360);
  for (bool isHidden : {false, true}) {
    const auto eye = New<rt::SceneObject>("eye");
    eye->SetActive(!isHidden);
    const auto camera = eye->AddComponent<rt::Camera>();
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(3);
    eye->AddComponent<ScreenAdapter::CameraScreenAdapterV2>();
    const auto presets = eye->AddComponent<CameraInfo>();
    presets->Add();
    camera->SetOrthographicSize(1);
    presets->Set("初始");
    eye->SetActive(true);
    EXPECT_NEAR(camera->GetOrthographicSize(), 4, 1e-3);
  }
}

TEST_F(SnapshotsTest, TheFirstOfANameCountsAndCopiesHaveTheirOwn) {
  auto presets = object->AddComponent<Scale>();
  for (float n : {2, 3}) rect->SetLocalScale({n, n, n}), presets->Add();
  ScaleExtension::SaveScale(rect, "missing");
  ScaleExtension::SetScale(rect, "missing");
  EXPECT_EQ(presets->_list.size(), 2u);
  EXPECT_EQ(ScaleExtension::GetScale(rect, "初始").x, 2);

  Ref<rt::Transform> copy = rt::Copy(object)->GetTransform();
  ScaleExtension::SaveScale(rect, "初始");
  ScaleExtension::SetScale(copy, "初始");
  EXPECT_EQ(copy->GetLocalScale().x, 2);
  EXPECT_EQ(ScaleExtension::GetScale(rect, "初始").x, 3);

  presets->Delete(0);
  EXPECT_THROW(presets->Switch(1), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(presets->Delete(-1), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(ScaleExtension::GetScale(rect, "missing"), rt::KeyNotFoundException);
  EXPECT_THROW(object->AddComponent<JBoxCollider>()->Add(), rt::NullReferenceException);
}

TEST_F(SnapshotsTest, ADirectorsBindingsComeBackByTheNamesOfTheirTracks) {
  auto director = object->AddComponent<rt::Director>();
  director->timeline = New<rt::TimelineAsset>();
  auto kept = director->timeline->CreateTrack<rt::MarkerTrack>("Kept");
  auto renamed = director->timeline->CreateTrack<rt::MarkerTrack>("Renamed");
  director->bindings = {{"Kept", parent}, {"Renamed", parent}};
  object->AddComponent<PlayableDirectorInfo>()->Add();
  director->SetBinding(kept, object);
  director->SetBinding(renamed, object);
  renamed->name = "Other";
  PlayableDirectorInfoExtension::SetPlayableDirectorInfo(director, "初始");
  EXPECT_EQ(director->GetBinding(kept), parent);
  EXPECT_EQ(director->GetBinding(renamed), object);

  renamed->name = "Kept";
  auto presets = object->GetComponent<PlayableDirectorInfo>();
  presets->Save(0), presets->Switch(0);
  EXPECT_EQ(director->GetBinding(kept), parent);
  EXPECT_EQ(director->GetBinding(renamed), object) << "although both have one name";
}

}  // namespace Kestrum::Nimbo::InformationSave
