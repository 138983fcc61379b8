#pragma once
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/SceneReader.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace test {

// Plays content as an author writes it, with fingers on the screen.
//
//   TEST_F(DoorTest, OpensAtATap) {
//     auto door = Put("object Door\n  MeshFilter\n    mesh: @\"cube\"\n  Door\n");
//     Tap({320, 180});
//     EXPECT_TRUE(door->GetComponent<Door>()->IsOpen());
class AuthoredScene : public testing::Test {
 protected:
  // Gives out the meshes "cube" and "ball", materials by colour, as "1 0.5 0 1", and what a test adds: assets as text
  // or ready-made.
  struct Assets : rt::Object, rt::AssetResolver {
    RT_LOCAL_OBJECT(Assets, rt::AssetResolver)
    std::map<std::string, std::string, std::less<>> texts;
    std::map<std::string, rt::Ref<rt::EngineObject>, std::less<>> all;

    rt::Ref<rt::EngineObject> Resolve(std::string_view address, const rt::Type&) override {
      auto& asset = all[std::string(address)];
      if (!asset) asset = Make(std::string(address));
      return asset;
    }
    std::string GetAddress(rt::EngineObject&) override { return ""; }

   private:
    rt::Ref<rt::EngineObject> Make(const std::string& address) {
      const auto text = texts.find(address);
      if (text != texts.end()) return rt::DataAsset::Load(rt::ContentText(text->second, address), rt::Ref(this));
      if (address == "cube") return rt::MakeCube();
      if (address == "ball") return rt::MakeSphere();
      rt::Color color;
      if (std::sscanf(address.c_str(), "%f %f %f %f", &color.r, &color.g, &color.b, &color.a) == 4) return Flat(color);
      ADD_FAILURE() << "There is no asset " << address;
      return nullptr;
    }
  };

  explicit AuthoredScene(int width = 640, int height = 360) { rt::Screen::Get().SetResolution(width, height, false); }
  ~AuthoredScene() override { Clear(); }
  // Ends all that is there.
  static void Clear() {
    rt::SceneManager::Reset();
    rt::InputFeed::Reset();
  }

  // Brings the objects of a text into the scene, and returns the first of them.
  rt::Ref<rt::SceneObject> Put(const std::string& text) {
    rt::Ref<rt::SceneObject> first;
    for (const auto& read : rt::SceneReader(rt::ContentText(text, "authored.scene"), assets).ReadObjects()) {
      const auto put = rt::Copy(read);
      if (first.IsNull()) first = put;
      rt::DestroyImmediate(read);
    }
    return first;
  }
  // A flat view of 8 units' height from z = -10, the light of a sun, and touches for canvases and colliders.
  void PutEye() {
    Put(R"(object Eye
  tag: MainCamera
  Transform
    localPosition: 0 0 -10
  Camera
    clearFlags: SolidColor
    backgroundColor: 0 0 0 1
    orthographic: true
    orthographicSize: 4
  PhysicsRaycaster
object Sun
  rt.Light
    type: Directional
object Events
  EventSystem
  StandaloneInputModule
)");
  }
  static rt::Ref<rt::SceneObject> Find(const std::string& path) { return rt::SceneObject::Find(path); }

  // Places are pixels from the lower left corner.
  void Drag(std::initializer_list<rt::Vector2> way, int finger = 0) {
    rt::Vector2 last = *way.begin();
    rt::InputFeed::TouchDown(finger, last);
    loop.Step();
    for (const rt::Vector2 next : way) {
      for (int step = 1; step <= 10 && next != last; ++step) {
        rt::InputFeed::TouchMove(finger, rt::Lerp(last, next, float(step) / 10));
        loop.Step();
      }
      last = next;
    }
    rt::InputFeed::TouchUp(finger);
    loop.Step();
  }
  void Tap(rt::Vector2 place, int finger = 0) { Drag({place}, finger); }

  // Draws the scene as it is. The folder that KESTRUM_PICTURES names gets the picture too, if it has a name.
  Picture Look(const std::string& name = "") {
    rt::GraphicsDevice::Get();
    loop.Step(0);
    return Picture(rt::TargetId::CameraTarget(), name);
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<Assets> assets = rt::New<Assets>();
};

}  // namespace test
