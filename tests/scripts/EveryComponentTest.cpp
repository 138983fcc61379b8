// What must hold for every component that a scene can name, whoever wrote it: with nothing but what its author must
// say, it works on a visible thing, can be hidden, shown and copied, and leaves the thing to be seen.
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "tests/support/AuthoredScene.h"
#include "tests/support/Games.h"
#include "tests/support/TempAppFolders.h"

namespace {

// What cannot stay on a visible thing with nothing said, and why.
const std::map<std::string_view, std::vector<std::string_view>> kOthers{
    {"needs other objects, assets or names from its author",
     {"App.Main.LocalizationText",
      "App.Main.TinyModule.CandyFloss.CandyFlossFreeUnitGroup",
      "Kestrum.GamePlay.LookAtTarget",
      "Kestrum.Modules.External.Slice2D.Slicer2D",
      "Kestrum.Nimbo.Art.SaveMaterialResults",
      "Kestrum.Nimbo.ChangeCloth.ChangeClothesRole",
      "Kestrum.Nimbo.PipelineSetter",
      "Kestrum.Nimbo.ScrollPanel.ScrollPanel",
      "Kestrum.Nimbo.ShatterToolkit.ShatterTool",
      "Kestrum.Nimbo.SimWorld.EntityTouch",
      "Kestrum.Nimbo.SimWorld.SWEntity",
      "Kestrum.Nimbo.SimWorld.SimWorldStage",
      "Kestrum.Nimbo.Water2D.ImageController",
      "Kestrum.Nimbo.Water2D.WaterController",
      "Kestrum.Others.DebugInfo",
      "KestrumEffectToolkit.SfxShake",
      "Quillfox.Lib.CSM.CrudeStateMachine",
      "Quillfox.Lib.ConditionalRunLogicContainer",
      "Quillfox.Lib.MonoRadioEmitterPropSync",
      "Quillfox.Lib.MonoRadioLogicUnitTrigger",
      "Quillfox.Lib.MonoRadioPropSync",
      "Quillfox.Lib.MonoRadioPropSyncAdvance",
      "Quillfox.Lib.MonoRadioReceiver",
      "Quillfox.Lib.MonoVariableSync",
      "Quillfox.OneLineLogicContainer"}},
    {"belongs to a camera",
     {"Kestrum.CustomUIProjection", "Kestrum.Nimbo.SimWorld.FloorBasedCameraMover",
      "KestrumEffectToolkit.ParticleExporterFrame", "KestrumPostProcessing.FrameBlurEffect",
      "KestrumPostProcessing.MaterialFrameBlurEffect", "Quillfox.Lib.CameraShaker", "Quillfox.Lib.CameraZoomerFOV",
      "Quillfox.Lib.CameraZoomerPosition"}},
    {"is a part of a story, which has a scene of its own",
     {"Kestrum.Nimbo.Story.DragInteractive", "Kestrum.Nimbo.Story.StoryBgmManager",
      "Kestrum.Nimbo.Story.StoryInteractiveNode", "Kestrum.Nimbo.Story.StoryProgressBar",
      "Kestrum.Nimbo.Story.StoryVideoPlayerManager", "Kestrum.Nimbo.Story.StoryVideoPlayerUI",
      "Kestrum.Nimbo.StoryPlus.MaskInteractiveVideoLoad", "Kestrum.Nimbo.StoryPlus.MaskStoryCheat",
      "Kestrum.Nimbo.StoryPlus.MaskStoryManager", "Kestrum.Nimbo.StoryPlus.MaskStoryMicophone",
      "Kestrum.Nimbo.StoryPlus.MaskStoryPictureBookTool", "Kestrum.Nimbo.StoryPlus.MaskVideoLoadActive",
      "Kestrum.Nimbo.StoryPlus.StoryLessonsProgress"}},
    {"is a part of the app, which makes it itself",
     {"Kestrum.Framework.App.ApplicationHelper", "Kestrum.Framework.App.EmptyScene", "Kestrum.Framework.App.SceneInit",
      "Kestrum.Framework.Luas.LuaManager", "Kestrum.Modules.Interstitial.InterstitialManager",
      "Kestrum.Modules.Science.EndRewardCoinView", "Kestrum.Modules.Science.EndRewardScene",
      "Kestrum.Modules.Science.OpenScene", "Kestrum.Modules.SubAppSys.SubAppTransition",
      "Kestrum.Modules.SubAppSys.World.WorldPanelTest", "Tovu.E3D.GoogleGAD.GoogleAssetDeliveryScript",
      "ZQV.Impl.Aud.Master.MultiTrackAudio", "ZQV.Impl.Aud.Master.TempoAudio"}},
    {"every object has one", {"rt.Transform"}},
    {"is there once, so that a copy goes",
     {"App.Main.TweenTokenManager", "Kestrum.Brio.Lib.SceneTrans", "Kestrum.Modules.External.Slice2D.SliceManager",
      "Kestrum.Nimbo.PerformanceControl.PerformanceController", "Kestrum.Nimbo.ScrollPanel.TimerSystem",
      "Kestrum.Nimbo.UEToolkit.StatisticsDisplay", "Quillfox.SceneBlackboard"}},
    {"takes the thing away",
     {"App.Main.AutoDestroy", "App.Main.AutoHide", "Kestrum.Nimbo.Water2D.CameraFollower", "rt.RigidBody",
      "rt.RigidBody2D"}},
    {"draws something of its own in its place",
     {"App.Main.SystemStat", "Kestrum.Modules.Effect.EffectRipple", "Kestrum.Modules.MeshSprite",
      "Kestrum.Pool.Example.PoolTester", "QMRT.Tools.LineRenderer", "ks.Moudule.DynamicAtlas.DynamicImage", "rt.Canvas",
      "rt.HitArea", "rt.MediaDisplay", "rt.ParticleSystem", "rt.RawImage", "rt.Text", "rt.UIImage"}}};

class EveryComponentTest : public test::AuthoredScene {
 protected:
  EveryComponentTest() : AuthoredScene(96, 72) {
    Kestrum::Zaziv::DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    ZQV::Impl::ModuleSteps::AddStarts();
  }

  static bool IsPlain(const rt::Type& type) {
    for (const auto& [reason, names] : kOthers)
      if (std::ranges::count(names, type.GetFullName())) return false;
    try {
      return !type.IsAbstract() && bool(type.Make());
    } catch (const rt::NotSupportedException&) {
      return false;
    }
  }
  // Returns the green thing that wears the component: a model, or an element of a canvas.
  rt::Ref<rt::SceneObject> PutToy(std::string_view component, bool isElement) {
    if (!isElement)
      return Put(
          fmt::format("object Toy\n  MeshFilter\n    mesh: @\"cube\"\n  MeshRenderer\n"
                      "    materials: [@\"0 1 0 1\"]\n  BoxCollider\n  {}\n",
                      component));
    const auto canvas =
        Put(fmt::format("object Canvas\n  Canvas\n  GraphicRaycaster\n  object Toy\n    RectTransform\n"
                        "      sizeDelta: 30 30\n    UIImage\n      color: 0 1 0 1\n    {}\n",
                        component));
    return canvas->GetTransform()->GetChild(0)->GetSceneObject();
  }
  void Play(std::string_view component, bool isElement) {
    PutEye();
    rt::Ref<rt::SceneObject> toy = PutToy(component, isElement);
    for (int i = 0; i < 20; ++i) loop.Step(0.1);
    ExpectThere(toy, "after two seconds");
    toy->SetActive(false);
    loop.Step(0.1);
    toy->SetActive(true);
    loop.Step(0.1);
    ExpectThere(toy, "when it is shown again");
    const auto copy = rt::Copy(toy, toy->GetTransform()->GetParent());
    rt::DestroyImmediate(toy);
    loop.Step(0.1);
    loop.Step(0.1);
    ExpectThere(copy, "as a copy");
  }
  void ExpectThere(const rt::Ref<rt::SceneObject>& toy, const char* when) {
    if (!toy) throw rt::InvalidOperationException(std::string("It is gone ") + when);
    const auto transform = toy->GetTransform();
    EXPECT_TRUE(std::isfinite((transform->GetPosition() + transform->GetLossyScale()).SqrMagnitude())) << when;
    EXPECT_GT(Look().Count('g'), 50) << "It cannot be seen " << when;
  }

  test::TempAppFolders folders;
};

TEST_F(EveryComponentTest, WorksOnAVisibleThingWithNothingSaid) {
  for (const rt::Type* type : rt::Type::FindSubclasses(rt::Component::StaticType())) {
    if (!IsPlain(*type)) continue;
    for (const bool isElement : {false, true}) {
      SCOPED_TRACE(fmt::format("{} on {}", type->GetFullName(), isElement ? "an element" : "a model"));
      log.Clear();
      EXPECT_NO_THROW(Play(type->GetFullName(), isElement));
      EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
      EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
      Clear();
    }
  }
}

// The packer takes unknown classes without a namespace for misspelt ones of the engine.
TEST_F(EveryComponentTest, IsKnownToThePacker) {
  std::string scene = "object Toy\n";
  for (const rt::Type* type : rt::Type::FindSubclasses(rt::Component::StaticType()))
    if (type->GetFullName().find('.') == std::string_view::npos) scene += fmt::format("  {}\n", type->GetFullName());
  folders.Write("content/Toy.scene", scene);
  EXPECT_TRUE(PackModule("toys", folders / "content", folders / "packed"));
}

}  // namespace
