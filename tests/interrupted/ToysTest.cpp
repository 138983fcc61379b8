#include "engine/graphics/MeshShapes.h"
#include "engine/scene/content/Copy.h"
#include "play/candy-floss/CandyFlossSegmentUnit.h"
#include "play/change-cloth/ChangeClothesRole.h"
#include "play/fennickgameplay/LookAtTarget.h"
#include "play/jelly-softbody/JellySoftbody.h"
#include "play/rope/VerletRope.h"
#include "play/story/LittleInteractives.h"
#include "rendering/tundri/groups/TundriBoneGroup.h"
#include "tests/support/Scenery.h"

namespace {

using rt::New, rt::Vector3;
using Thing = rt::Ref<rt::SceneObject>;

struct Toy {
  const char* name;
  std::function<void(const Thing&)> make;         // on an inactive object, which is then shown and pushed
  std::function<std::string(const Thing&)> tell;  // how it is at the end of its work
};

Thing AddPart(const Thing& thing, const char* name, Vector3 place = {}) {
  const Thing part = New<rt::SceneObject>(name);
  part->GetTransform()->SetParent(thing->GetTransform(), false);
  part->GetTransform()->SetLocalPosition(place);
  return part;
}

// The shown parts, and where each stands in its parent in hundredths.
std::string TellParts(const Thing& thing) {
  std::string told;
  for (const auto& part : thing->GetComponentsInChildren<rt::Transform>()) {
    const Vector3 place = part->GetLocalPosition() * 100;
    if (part != thing->GetTransform())
      told += fmt::format("{} {} {}, ", part->GetName(), std::lround(place.x), std::lround(place.y));
  }
  return told;
}

void MakeJelly(const Thing& thing) {
  const auto skin = thing->AddComponent<rt::SkinnedMeshRenderer>();
  skin->mesh = rt::MakeCube();
  skin->bones = {AddPart(thing, "top", {0, 0.5f, 0})->GetTransform()};
  skin->mesh->boneWeights.assign(skin->mesh->GetVertexCount(), {{0}, {1}});
  skin->mesh->bindPoses = {rt::Matrix4x4::Identity()};
  const auto jelly = thing->AddComponent<Tovu::Nimbo::Softbody::JellySoftbody>();
  jelly->SetRenderer(skin);
  jelly->FillBones();
}

void MakeFur(const Thing& thing) {
  const Thing root = AddPart(thing, "root");
  root->AddComponent<Kestrum::Tundri::BaseTundri>();
  AddPart(AddPart(root, "hair", {1, 0, 0}), "tip", {1, 0, 0});
  thing->AddComponent<Kestrum::Tundri::TundriBoneGroup>()->SetStrength(10);
}

// It looks as far round as it can.
void MakeHead(const Thing& thing) {
  const auto look = thing->AddComponent<Kestrum::GamePlay::LookAtTarget>();
  look->Pivot = thing->GetTransform();
  look->Target = New<rt::SceneObject>("fly")->GetTransform();
  look->Target->SetPosition({-5, 0, -1});
  look->Look = look->IgnoreSpeed = true;
}

void MakeFigure(const Thing& thing) {
  using namespace Kestrum::Nimbo::ChangeCloth;
  const auto role = thing->AddComponent<ChangeClothesRole>();
  role->_rootBone = thing->GetTransform();
  AddPart(AddPart(thing, "head"), "hair");
  role->_curClothInfos = {{._bodyPart = BodyPart::头部, ._clothBonePath = "head/hair"}};
  const auto cap = New<rt::SceneObject>("cap")->AddComponent<PartCloth>();
  cap->_clothInfo = {._bodyPart = BodyPart::头部, ._clothBonePath = "head"};
  role->ChangeCloth(cap);
}

void MakeFloss(const Thing& thing) {
  const auto ball = thing->AddComponent<App::Main::TinyModule::CandyFloss::CandyFlossSegmentUnitGroup>();
  ball->SetUnitMesh(rt::MakeCube());
  ball->SetUnitMaterial(New<rt::Material>(rt::Shader::Find("Solid/Color")));
}

void MakeRope(const Thing& thing) {
  const auto rope = thing->AddComponent<Kestrum::Nimbo::Rope::VerletRope>();
  rope->segmentLength = 10;
  rope->AddAttachPoint({AddPart(thing, "hook")->GetTransform()});
}

void MakeButton(const Thing& thing) {
  thing->AddComponent<Kestrum::Nimbo::Story::ClickInteractive>()->ClickEffect = New<rt::SceneObject>("spark");
}

const Toy kToys[] = {
    {"jelly", MakeJelly, TellParts},
    {"ball of floss", MakeFloss, TellParts},
    {"button with a hint", MakeButton, TellParts},
    {"tuft of fur", MakeFur,
     [](const Thing& thing) {
       thing->GetComponent<Kestrum::Tundri::TundriBoneGroup>()->SetEnabled(false);
       return TellParts(thing);
     }},
    {"dressed figure", MakeFigure,
     [](const Thing& thing) {
       const std::string dressed = TellParts(thing);
       thing->GetComponent<Kestrum::Nimbo::ChangeCloth::ChangeClothesRole>()->ClearAllCloth();
       return dressed + "and " + TellParts(thing);
     }},
    {"head", MakeHead,
     [](const Thing& thing) { return fmt::format("{:.0f} degrees", thing->GetTransform()->GetEulerAngles().y); }},
    {"rope", MakeRope,
     [](const Thing& thing) {
       return fmt::format("{:.1f}", thing->GetComponent<Kestrum::Nimbo::Rope::VerletRope>()->GetPosition(1).y);
     }},
};

using Interrupted = test::Scenery;

TEST_F(Interrupted, AToyThatIsHiddenOrCopiedAtWorkEndsLikeOneThatWasLeftAlone) {
  const auto hide = [this](double seconds) {
    return [this, seconds](const Thing& thing) {
      thing->SetActive(false);
      loop.Pass(seconds);
      thing->SetActive(true);
      return thing;
    };
  };
  const auto replace = [](const Thing& thing) {
    const Thing copy = rt::Copy(thing);
    thing->DestroyImmediate();
    return copy;
  };
  const std::pair<const char*, std::function<Thing(const Thing&)>> interruptions[] = {
      {"left alone", [](const Thing& thing) { return thing; }},
      {"hidden and shown", hide(0)},
      {"hidden for a while", hide(1)},
      {"copied", [](const Thing& thing) { return rt::Copy(thing); }},
      {"replaced by its copy", replace},
  };
  for (const Toy& toy : kToys) {
    std::string calm;
    for (const auto& [how, interrupt] : interruptions) {
      Thing thing = New<rt::SceneObject>(toy.name);
      thing->SetActive(false);
      toy.make(thing);
      thing->SetActive(true);
      loop.Pass(0.2);
      thing->GetTransform()->SetPosition({1, 0, 0});
      loop.Pass(0.05);
      thing = interrupt(thing);
      loop.Pass(2);
      const std::string told = toy.tell(thing);
      if (calm.empty()) calm = told;
      EXPECT_EQ(told, calm) << "A " << toy.name << " that was " << how;
    }
  }
}

}  // namespace
