/*
 * Dresses a figure in a small scene that is written as text, and checks what it wears. The fixture
 * reads the scene once for a test and works on a copy, which Enter() replaces, so a change to the
 * authored scene takes effect only with the next Enter(). Tests put garments on and take them off
 * through the role, then compare the string from Worn(), which steps a frame before it looks. The
 * remaining checks cover rendered pixels, refused skeletons, log lines, paths and copies of a
 * dressed figure.
 */
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "play/change-cloth/ChangeClothesRole.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::ChangeCloth {
namespace {

// Two parts share the name "coat": Hood for 头部 and Coat for 身体. The name alone therefore puts on
// both, and a name with a body part picks one. Crown stands off its origin so that a reset
// position can be noticed, and the coat's rig has a Tassel that the figure's skeleton lacks. Hair
// and Vest are the default parts, one given by its path and one by its renderer.
constexpr const char* kRoom = R"(
object Room
  object Figure
    layer: 7
    Kestrum.Nimbo.ChangeCloth.ChangeClothesRole
      _rootBone: &hip
      _curClothInfos:
        - {_bodyPart: 头部 _clothBonePath: "Head/Hair"}
        - {_bodyPart: 身体 _clothDecorations: [&vest]}
      _partClothes: [&crown &hood &coat]
    object Hip &hip
      object Head
        object Hair
    object Vest
      SkinnedMeshRenderer &vest
  object Wardrobe
    active: false
    object Crown
      Transform
        localPosition: 3 3 3
      Kestrum.Nimbo.ChangeCloth.PartCloth &crown
        _clothName: "crown"
        _clothInfo: {_bodyPart: 头部 _clothBonePath: "Head"}
    object Hood
      Kestrum.Nimbo.ChangeCloth.PartCloth &hood
        _clothName: "coat"
        _clothInfo: {_bodyPart: 头部 _clothBonePath: "Head"}
    object Coat
      Kestrum.Nimbo.ChangeCloth.PartCloth &coat
        _clothName: "coat"
        _clothInfo: {_bodyPart: 身体 _clothDecorations: [&cloth]}
      object Rig
        object Hip &coatHip
          object Head &coatHead
            object Tassel &tassel
      object Cloth
        SkinnedMeshRenderer &cloth
          bones: [&coatHip &coatHead &tassel]
          rootBone: &coatHip
)";

class DressUp : public testing::Test {
 protected:
  DressUp() {
    rt::ContentText text(kRoom, "room.scene");
    authored = rt::SceneReader(text, nullptr).ReadObjects().at(0);
    Enter();
  }
  ~DressUp() override {
    rt::DestroyImmediate(authored);
    rt::SceneManager::Reset();
  }
  // Gives a fresh, undressed figure. On the first call `room` is still null. References got from
  // At() or `role` before a later call belong to the old copy and have to be fetched again.
  void Enter() {
    rt::DestroyImmediate(room);
    room = rt::Copy(authored);
    role = room->GetComponentInChildren<ChangeClothesRole>();
  }
  rt::Ref<rt::Transform> At(std::string_view path) { return room->GetTransform()->Find(path); }
  // The parts that are on the figure after a frame, the hidden ones in brackets.
  std::string Worn() {
    loop.Step();
    std::string worn;
    // The argument true includes inactive nodes, without which the bracketed names could not
    // appear. The order is that of the hierarchy: Hair and whatever hangs on Head come first, then
    // Vest, then Cloth, which is attached to the figure itself.
    for (const auto& node : role->GetComponentsInChildren<rt::Transform>(true)) {
      const std::string& name = node->GetName();
      // The skeleton is left out, and so is Tassel, which the coat adds to it; the string says
      // nothing about whether that bone is there.
      if (name == "Figure" || name == "Hip" || name == "Head" || name == "Tassel") continue;
      worn += node->GetSceneObject()->GetActiveSelf() ? name + " " : "(" + name + ") ";
    }
    return worn;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<rt::SceneObject> authored, room;
  rt::Ref<ChangeClothesRole> role;
};

TEST_F(DressUp, GarmentBindsToTheBonesMovesWithThemAndHidesTheDefaultPart) {
  auto dress = [&](std::string_view path, rt::Color color) {
    auto skin = At(path)->GetComponent<rt::SkinnedMeshRenderer>();
    skin->mesh = rt::MakeQuad();
    skin->SetSharedMaterial(test::Flat(color));
    return skin->mesh;
  };
  dress("Figure/Vest", {0, 0, 1, 1});
  auto mesh = dress("Wardrobe/Coat/Cloth", {1, 0, 0, 1});
  mesh->bindPoses.assign(3, rt::Matrix4x4::Identity());
  // The lower vertices follow bone 0, the coat's Hip, and the upper ones bone 2, its Tassel.
  // Moving the Head, Tassel's parent, must then stretch the quad instead of shifting it.
  for (rt::Vector3 vertex : mesh->GetVertices()) mesh->boneWeights.push_back({{vertex.y < 0 ? 0 : 2}, {1}});
  auto camera = test::MakeCamera(2);
  EXPECT_EQ(test::Look(camera).At(0.5f, 0.5f), 'b');

  role->ChangeCloth("coat", BodyPart::身体);
  EXPECT_EQ(Worn(), "Hair (Vest) Cloth ");
  auto skin = At("Figure/Cloth")->GetComponent<rt::SkinnedMeshRenderer>();
  // The first two bones are now the figure's own, matched by their path below Hip. Tassel has no
  // counterpart there, so it has to turn up under the figure's Head.
  EXPECT_EQ(skin->bones, (std::vector{At("Figure/Hip"), At("Figure/Hip/Head"), At("Figure/Hip/Head/Tassel")}));
  EXPECT_EQ(skin->rootBone, At("Figure/Hip"));
  EXPECT_EQ(skin->GetSceneObject()->GetLayer(), 7);
  EXPECT_EQ(test::Look(camera).At(0.5f, 0.85f), 'k');

  // Raising the figure's Head lifts the upper half of the cloth, so the point near the top, black
  // before, turns red. No blue pixel may remain, since the vest is hidden.
  At("Figure/Hip/Head")->SetLocalPosition({0, 1.2f, 0});
  test::Picture picture = test::Look(camera, "dress-up");
  EXPECT_EQ(picture.At(0.5f, 0.85f), 'r');
  EXPECT_EQ(picture.Count('b'), 0);
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(DressUp, AGarmentShowsAtOnceAlsoWhenItsTemplateIsInactive) {
  At("Wardrobe/Crown")->GetSceneObject()->SetActive(false);
  role->ChangeCloth("crown");
  // Crown without brackets means that the worn copy is active itself, although its template was
  // switched off. Vest stays because a crown covers only 头部.
  EXPECT_EQ(Worn(), "(Hair) Crown Vest ");
}

TEST_F(DressUp, HidingAndDestroyingBringTheDefaultPartsBack) {
  using Role = ChangeClothesRole;
  // Each case starts with the coat on and then the crown, which displaces Hood on the head:
  // "(Hair) (Hood) Crown (Vest) Cloth". Clearing leaves a part in brackets, destroying removes its
  // name, and a default part returns only when nothing visible covers its place. An unknown
  // garment or body part changes nothing.
  const std::pair<void (*)(Role&), const char*> cases[] = {
      {[](Role&) {}, "(Hair) (Hood) Crown (Vest) Cloth "},
      {[](Role& r) { r.ChangeCloth("coat"); }, "(Hair) Hood (Crown) (Vest) Cloth "},
      {[](Role& r) { r.ChangeCloth("cape", "头部"); }, "(Hair) (Hood) Crown (Vest) Cloth "},
      {[](Role& r) { r.ClearCloth(BodyPart::头部); }, "Hair (Hood) (Crown) (Vest) Cloth "},
      {[](Role& r) { r.ClearCloth(BodyPart(99)); }, "(Hair) (Hood) Crown (Vest) Cloth "},
      {[](Role& r) { r.ClearCloth("coat", "身体"); }, "(Hair) (Hood) Crown Vest (Cloth) "},
      {[](Role& r) { r.ClearClothByName("crown"); }, "Hair (Hood) (Crown) (Vest) Cloth "},
      {[](Role& r) { r.ClearAllCloth(); }, "Hair (Hood) (Crown) Vest (Cloth) "},
      {[](Role& r) { r.DestroyCloth(BodyPart::头部); }, "Hair (Vest) Cloth "},
      {[](Role& r) { r.DestroyCloth("coat", BodyPart::头部); }, "(Hair) Crown (Vest) Cloth "},
      {[](Role& r) { r.DestroyClothByName("coat"); }, "(Hair) Crown Vest "},
      {[](Role& r) { r.DestroyInactiveCloth(); }, "(Hair) Crown (Vest) Cloth "},
      {[](Role& r) { r.DestroyAllCloth(); }, "Hair Vest "},
      {[](Role& r) { r.DestroyAllCloth(), r.ChangeCloth("coat"); }, "(Hair) Hood (Vest) Cloth "},
  };
  for (auto [act, worn] : cases) {
    Enter();
    role->ChangeCloth("coat");
    role->ChangeCloth(At("Wardrobe/Crown")->GetSceneObject());
    EXPECT_EQ(At("Figure/Hip/Head/Crown")->GetLocalPosition(), rt::Vector3());
    act(*role);
    EXPECT_EQ(Worn(), worn);
  }
}

TEST_F(DressUp, RegistryDecidesWhatANamePutsOn) {
  auto tiara = rt::Copy(At("Wardrobe/Crown")->GetSceneObject(), At("Wardrobe"));
  tiara->SetName("Tiara");
  role->AddCloth(tiara);
  // Tiara still carries the cloth name "crown" and the same body part, so the plain call does not
  // add a fourth entry. With true it takes the place of Crown, which is why "crown" puts on Tiara
  // below.
  EXPECT_EQ(role->_partClothes.size(), 3u);
  role->AddCloth(tiara, true);
  role->RemoveCloth("coat", BodyPart::头部);
  role->ChangeCloth("crown");
  role->ChangeCloth("coat");
  EXPECT_EQ(Worn(), "(Hair) Tiara (Vest) Cloth ");

  // The list got with true can be emptied without effect on the role: the next look still finds
  // one object. A garment that was not put on for that body part gives null, not an empty list.
  role->GetCurClothSceneObjects("crown", "头部", true)->clear();
  EXPECT_EQ(role->GetCurClothSceneObjects("crown", "头部", false)->size(), 1u);
  EXPECT_EQ(role->GetCurClothSceneObjects("crown", "身体", false), nullptr);
  role->RemoveCloth(BodyPart::身体);
  EXPECT_EQ(role->_partClothes, tiara->GetComponents<PartCloth>());
  role->RemoveClothByName("crown");
  EXPECT_TRUE(role->_partClothes.empty());
}

TEST_F(DressUp, AnOutfitIsPutOnAsAWholeAlsoAfterAPartOfIt) {
  role->ChangeCloth("coat");
  const std::string whole = Worn();
  role->DestroyAllCloth();
  role->ChangeCloth("coat", BodyPart::头部);
  // Makes sure that the hood alone looks different from the whole outfit, or the last comparison
  // would prove nothing.
  EXPECT_NE(Worn(), whole);
  role->ChangeCloth("coat");
  EXPECT_EQ(Worn(), whole);
}

TEST_F(DressUp, BeginsWithTheChosenGarmentAndReportsWhatIsMissing) {
  auto original = authored->GetComponentInChildren<ChangeClothesRole>(true);
  original->IsInitClothByIndex = true;
  // Index 2 counts from zero and means the third entry of _partClothes, Coat. Only that part is
  // put on, and Hood stays off although it has the same name.
  original->ClothIndex = 2;
  original->_curClothInfos[0]._clothBonePath = "Wig";
  Enter();
  EXPECT_EQ(Worn(), "Hair (Vest) Cloth ");
  original->_rootBone = nullptr;
  Enter();
  EXPECT_EQ(Worn(), "Hair Vest ");
  // The second figure does not report Wig again, because without a root bone its set-up stops
  // before it looks for the default parts.
  EXPECT_EQ(log.Lines(), (std::vector<std::string>{"换装：根骨骼:Hip不存在该路径节点:Wig",
                                                   "换装：初始化自身的时候RootBone为空，不再初始化自身。"}));
  EXPECT_THROW(role->ChangeCloth("coat", "身体"), rt::ArgumentNullException);
}

TEST_F(DressUp, BonesThatDoNotFitAreRefused) {
  // Returns the message of the refusal, or an empty string if the coat was accepted. The damage is
  // done after Enter(), so an At() inside it already looks into the new copy. The child count
  // shows that a refused garment does not stay on the figure.
  auto refusal = [&](auto damage) -> std::string {
    Enter();
    damage(At("Wardrobe/Coat/Cloth")->GetComponent<rt::SkinnedMeshRenderer>()->bones);
    const int parts = role->GetTransform()->GetChildCount();
    try {
      role->ChangeCloth("coat", "身体");
    } catch (const rt::ArgumentException& error) {
      EXPECT_EQ(role->GetTransform()->GetChildCount(), parts) << "it hangs on the figure";
      return error.GetMessage();
    }
    return "";
  };
  EXPECT_EQ(refusal([](auto& bones) { bones[0]->SetName("Tail"); }),
            "换装：自动获取根节点失败，无法找到与角色根骨骼同名节点：Hip");
  EXPECT_EQ(refusal([](auto& bones) { bones[1] = nullptr; }), "换装：看到这个异常，八成是骨骼获取出问题了。,Hip");
  // Wardrobe has no ancestor called Hip, so its path starts at the top of the tree, and the
  // message names "Room/Wardrobe".
  EXPECT_EQ(refusal([&](auto& bones) { bones[1] = At("Wardrobe"); }),
            "换装：看到这个异常，一般是相对路径有问题:Room/Wardrobe");

  Enter();
  // A garment with an unknown bone path is skipped without an exception, and Hair stays visible.
  role->_partClothes[0]->SetClothBonePath("Tail");
  role->ChangeCloth("crown");
  EXPECT_EQ(Worn(), "Hair Vest ");
  EXPECT_THROW(role->_partClothes[0]->SetBodyKey("tail"), rt::ArgumentException);
}

TEST_F(DressUp, PathsAndKeys) {
  EXPECT_EQ(PartCloth::GetRelativePath(At("Figure/Hip/Head/Hair"), At("Figure/Hip"), true), "Hip/Head/Hair");
  // The root itself has an empty path, while a null transform has none at all.
  EXPECT_EQ(PartCloth::GetRelativePath(At("Figure/Hip"), At("Figure/Hip"), false), "");
  EXPECT_EQ(PartCloth::GetRelativePath(nullptr, At("Figure/Hip"), true), std::nullopt);
  // The figure's Hip lends only its name here: the path is counted from the coat's own Hip.
  EXPECT_EQ(PartCloth::GetRelativePathByName(At("Wardrobe/Coat/Rig/Hip/Head"), At("Figure/Hip"), false), "Head");
  EXPECT_EQ(ClothInfo().GetBodyKey(), "NULL");
  EXPECT_EQ(rt::EnumName(BodyPart(20)), "装饰9");
}

TEST_F(DressUp, ACopyKnowsWhatItWears) {
  role->ChangeCloth("coat");
  role->ChangeCloth("crown");
  const std::string worn = Worn();
  role = rt::Copy(role);
  EXPECT_EQ(Worn(), worn);
  // Works only if the copied role's records point to the copy's own garments and default parts,
  // not to those of the first figure.
  role->ClearAllCloth();
  EXPECT_EQ(Worn(), "Hair (Hood) (Crown) Vest (Cloth) ");
  role->DestroyAllCloth();
  EXPECT_EQ(Worn(), "Hair Vest ");
  // No frame is stepped between these changes and the copy, so the figure is copied in the same
  // frame in which garments were taken off. One Hood and one Cloth must be left.
  for (const char* garment : {"crown", "coat", "coat"}) {
    role->DestroyAllCloth();
    role->ChangeCloth(garment);
  }
  role = rt::Copy(role);
  role->DestroyInactiveCloth();
  EXPECT_EQ(Worn(), "(Hair) Hood (Vest) Cloth ") << "it has nothing of what was just taken off";
}

TEST_F(DressUp, WhatIsNotShownHidesNothingAndShowsNothing) {
  // Nothing is called "cape" yet, and the failed request must not get in the way once Crown takes
  // that name.
  role->ChangeCloth("cape", BodyPart::头部);
  const auto cape = At("Wardrobe/Crown")->GetComponent<PartCloth>();
  cape->SetClothName("cape");
  role->ChangeCloth("cape");
  EXPECT_EQ(Worn(), "(Hair) Crown Vest ");
  role->ChangeCloth("coat");
  // Crown is already hidden under Hood, so clearing it must not bring Hair back.
  role->ClearClothByName("cape");
  EXPECT_EQ(Worn(), "(Hair) (Crown) Hood (Vest) Cloth ");
  role->DestroyAllCloth();
  cape->SetClothBonePath("Tail");
  role->ChangeCloth("cape");
  EXPECT_EQ(Worn(), "Hair Vest ");
  EXPECT_TRUE(log.Contains("换装：根骨骼:Hip不存在该路径节点:Tail"));
}

}  // namespace
}  // namespace Kestrum::Nimbo::ChangeCloth
