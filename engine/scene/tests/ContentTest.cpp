#include <gtest/gtest.h>

#include <random>

#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/CopyPublicFields.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "engine/scene/tests/Furniture.h"
#include "tests/support/LogCapture.h"

namespace scene_tests {

using namespace rt;

class Pictures : public Object, public AssetResolver {
  RT_LOCAL_OBJECT(Pictures, AssetResolver)
  Ref<Picture> sea = New<Picture>();
  Ref<EngineObject> Resolve(std::string_view address, const Type&) override {
    return address == "walls/sea.png" ? sea : nullptr;
  }
  std::string GetAddress(EngineObject& asset) override { return &asset == sea.Get() ? "walls/sea.png" : ""; }
};

class ContentTest : public testing::Test {
 protected:
  ~ContentTest() override {
    for (auto& object : made) DestroyImmediate(object);
    SceneManager::Reset();
  }
  std::vector<Ref<SceneObject>> Read(const std::string& text) {
    auto objects = SceneReader(ContentText(text, "hall.scene"), assets).ReadObjects();
    made.insert(made.end(), objects.begin(), objects.end());
    return objects;
  }
  static int& SecretOf(const Ref<Cupboard>& cupboard) { return cupboard->_secret; }

  Ref<Pictures> assets = New<Pictures>();
  std::vector<Ref<SceneObject>> made;
};

const char* const kRoom = R"(# A room, written by hand
object "The \"old\" room" &room
  layer: UI
  tag: place

  Transform
    localPosition: 0 1.5 -2e1
    localEulerAngles: 0 90 0
  scene_tests.Cupboard &first
    enabled: false
    amount: 12
    weight: 2.25
    title: "two\nlines \u{1F600}"
    wood: Pine
    size: (1 2 3)
    colour: "#ff0000"
    numbers: [5, 6, 7]
    points: [(1 2) (3 4)]
    bytes: "00ff10"
    drawers:
      - {label: spoons depth: 3}
      - label: "forks"
        content: &lamp
    lamp: &lamp
    neighbour: &other
    picture: @"walls/sea.png"
    first: !scene_tests.Say
      text: hello
      seconds: 3
    steps: [!scene_tests.Step none !scene_tests.Say {text: bye}]
    prices: {"a b": 1, c: 2}
  object Lamp &lamp
    active: false
  object Other &other
    scene_tests.Cupboard
)";

void ExpectRoom(const Ref<SceneObject>& room, const Ref<Picture>& sea) {
  EXPECT_EQ(room->GetName(), "The \"old\" room");
  EXPECT_EQ(room->GetLayer(), 5);
  EXPECT_EQ(room->GetTag(), "place");
  auto place = room->GetTransform();
  EXPECT_EQ(place->GetLocalPosition(), (Vector3{0, 1.5f, -20}));
  EXPECT_NEAR(place->GetLocalEulerAngles().y, 90, 1e-4);
  auto lamp = place->Find("Lamp")->GetSceneObject();
  EXPECT_FALSE(lamp->GetActiveSelf());

  auto c = room->GetComponent<Cupboard>();
  ASSERT_TRUE(c);
  EXPECT_FALSE(c->GetEnabled());
  EXPECT_EQ(c->count, 12);
  EXPECT_EQ(c->weight, 2.25);
  EXPECT_EQ(c->title, "two\nlines 😀");
  EXPECT_EQ(c->wood, Wood::Pine);
  EXPECT_EQ(c->size, (Vector3{1, 2, 3}));
  EXPECT_EQ(c->colour, (Color{1, 0, 0, 1}));
  EXPECT_EQ(c->numbers, (std::vector<int>{5, 6, 7}));
  EXPECT_EQ(c->points, (std::vector<Vector2>{{1, 2}, {3, 4}}));
  EXPECT_EQ(c->bytes, (std::vector<uint8_t>{0, 255, 16}));
  ASSERT_EQ(c->drawers.size(), 2u);
  EXPECT_EQ(c->drawers[0].label + std::to_string(c->drawers[0].depth), "spoons3");
  EXPECT_EQ(c->drawers[1].label + std::to_string(c->drawers[1].depth), "forks2");
  EXPECT_EQ(c->drawers[1].content, lamp);
  EXPECT_EQ(c->lamp, lamp);
  EXPECT_EQ(c->neighbour, place->Find("Other")->GetComponent<Cupboard>());
  EXPECT_EQ(c->picture, sea);
  EXPECT_EQ(c->finish->colour, "plain");
  EXPECT_EQ(c->seenInAfterLoad, "plain Lamp");
  EXPECT_EQ(Cast<Say>(c->first)->text, "hello");
  EXPECT_EQ(c->first->seconds, 3);
  ASSERT_EQ(c->steps.size(), 3u);
  EXPECT_TRUE(c->steps[1].IsNull());
  EXPECT_EQ(Cast<Say>(c->steps[2])->text, "bye");
  EXPECT_EQ(c->prices, (OrderedMap<std::string, int>{{"a b", 1}, {"c", 2}}));
}

TEST_F(ContentTest, ReadsWritesAndCopiesEveryKindOfField) {
  LogCapture log;
  auto objects = Read(kRoom);
  EXPECT_EQ(log.Lines(), std::vector<std::string>{});
  ASSERT_EQ(objects.size(), 1u);
  ExpectRoom(objects[0], assets->sea);

  std::string written = SceneWriter(assets).WriteObjects(objects);
  auto again = Read(written);
  ExpectRoom(again[0], assets->sea);
  EXPECT_EQ(SceneWriter(assets).WriteObjects(again), written);

  auto cupboard = objects[0]->GetComponent<Cupboard>();
  cupboard->runs = 9;
  SecretOf(cupboard) = 9;
  auto copy = Copy(objects[0]);
  ExpectRoom(copy, assets->sea);
  auto copied = copy->GetComponent<Cupboard>();
  EXPECT_NE(copied->first, cupboard->first);
  EXPECT_EQ(copied->runs + SecretOf(copied), 0);
  EXPECT_EQ(Copy(cupboard)->GetSceneObject()->GetName(), "The \"old\" room");
}

TEST_F(ContentTest, PublicFieldsAreAssignedAndWhatTheyReferToIsShared) {
  auto from = Read(kRoom)[0]->GetComponent<Cupboard>(), to = New<SceneObject>()->AddComponent<Cupboard>();
  SecretOf(from) = 5;
  CopyPublicFields(*from, *to);
  EXPECT_EQ(to->numbers, (std::vector<int>{5, 6, 7}));
  EXPECT_EQ(to->first, from->first);
  EXPECT_EQ(SecretOf(to), 0);
  EXPECT_THROW(CopyPublicFields(*from, *to->GetTransform()), ArgumentException);
}

TEST_F(ContentTest, SharedObjectsStayShared) {
  auto room = New<SceneObject>("room");
  auto cupboard = room->AddComponent<Cupboard>();
  cupboard->first = New<Say>();
  cupboard->steps = {cupboard->first, New<Step>(), cupboard->first};
  std::string text = SceneWriter(assets).WriteObjects(std::vector{room});
  for (auto& object : {Copy(room), Read(text)[0]}) {
    auto other = object->GetComponent<Cupboard>();
    EXPECT_EQ(other->steps[0], other->first);
    EXPECT_EQ(other->steps[2], other->first);
    EXPECT_NE(other->steps[1], other->first);
  }
}

TEST_F(ContentTest, ObjectsWithinObjectsAreKeptAndEndHoweverDeep) {
  auto room = New<SceneObject>("room");
  Ref<Doll>* place = &room->AddComponent<Cupboard>()->doll;
  for (int i = 0; i < 14; ++i) {
    *place = New<Doll>();
    (*place)->owner = room;
    (*place)->head->colour = std::to_string(i);
    place = &(*place)->inner;
  }
  for (Ref<SceneObject> object : {room, Copy(room), Read(SceneWriter(assets).WriteObjects(std::vector{room}))[0]}) {
    int count = 0;
    for (Ref<Doll> doll = object->GetComponent<Cupboard>()->doll; doll; doll = doll->inner) {
      EXPECT_EQ(doll->head->colour, std::to_string(count++));
      EXPECT_EQ(doll->head, doll->body);
      EXPECT_EQ(doll->owner, object);
    }
    EXPECT_EQ(count, 14);
    WeakRef<Doll> left = object->GetComponent<Cupboard>()->doll;
    DestroyImmediate(object);
    EXPECT_FALSE(left.IsAlive());
  }
}

TEST_F(ContentTest, FieldsThatBeganWithOneObjectMayHoldTwo) {
  auto room = New<SceneObject>("room");
  Ref<Doll> doll = room->AddComponent<Cupboard>()->doll = New<Doll>();
  doll->body = New<Finish>();
  doll->head->colour = "red";
  doll->body->colour = "blue";
  for (const Ref<SceneObject>& object : {Copy(room), Read(SceneWriter(assets).WriteObjects(std::vector{room}))[0]}) {
    Ref<Doll> other = object->GetComponent<Cupboard>()->doll;
    EXPECT_EQ(other->head->colour + other->body->colour, "redblue");
  }
}

TEST_F(ContentTest, AListMayChangeWhileItsItemsAreCopied) {
  auto cupboard = New<SceneObject>("room")->AddComponent<Cupboard>();
  cupboard->samples = {New<Finish>(), New<Finish>(), New<Finish>()};
  Finish::whenSaved = [&] { cupboard->samples.clear(); };
  EXPECT_EQ(Copy(cupboard->GetSceneObject())->GetComponent<Cupboard>()->samples.size(), 1u);
  Finish::whenSaved = nullptr;
}

TEST_F(ContentTest, AnObjectMayChangeWhileItIsSaved) {
  auto room = New<SceneObject>("room");
  room->AddComponent<Cupboard>()->finish = New<Finish>();
  auto first = room->AddComponent<Cupboard>();
  room->AddComponent<Cupboard>()->title = "last";
  auto chair = New<SceneObject>("chair");
  for (const auto& each : {chair, New<SceneObject>("table")}) each->GetTransform()->SetParent(room->GetTransform());
  Finish::whenSaved = [&] {
    DestroyImmediate(first);
    DestroyImmediate(chair);
    while (room->GetComponents<Bell>().size() < 9) room->AddComponent<Bell>();
  };
  const auto read = Read(SceneWriter(assets).WriteObjects(std::vector{room}))[0];
  Finish::whenSaved = nullptr;
  ASSERT_EQ(read->GetComponents<Cupboard>().size(), 2u);
  EXPECT_EQ(read->GetComponents<Cupboard>()[1]->title, "last");
  EXPECT_EQ(read->GetComponents<Bell>().size(), 9u);
  ASSERT_EQ(read->GetTransform()->GetChildCount(), 1);
  EXPECT_EQ(read->GetTransform()->GetChild(0)->GetName(), "table");
}

TEST_F(ContentTest, WritesNoMoreThanNeeded) {
  auto room = New<SceneObject>("room");
  New<SceneObject>("table top")->GetTransform()->SetParent(room->GetTransform());
  auto cupboard = room->AddComponent<Cupboard>();
  cupboard->lamp = room;
  auto hidden = New<SceneObject>("hidden");
  hidden->SetHideFlags(HideFlags::NotSaved);
  EXPECT_EQ(SceneWriter(assets).WriteObjects(std::vector{room, hidden}),
            "object room &1\n  scene_tests.Cupboard\n    lamp: &1\n  object \"table top\"\n");
}

TEST_F(ContentTest, DataAssetsHaveTheSameForm) {
  auto picture = New<Picture>();
  picture->SetName("sea");
  picture->width = 7;
  std::string text = SceneWriter(assets).WriteAsset(*picture);
  EXPECT_EQ(text, "scene_tests.Picture sea\n  width: 7\n");
  auto asset = Cast<Picture>(SceneReader(ContentText(text, "sea.asset"), assets).ReadAsset());
  EXPECT_EQ(asset->GetName() + std::to_string(asset->width), "sea7");
  EXPECT_EQ(asset->finish->shown, "plain");
}

TEST_F(ContentTest, DataAssetsAreEnabledAndEnd) {
  auto menu = DataAsset::Load(ContentText("\xEF\xBB\xBFscene_tests.Menu today\n  dish: fish\n", "menu.asset"), assets);
  auto copy = Cast<Menu>(menu->Copy()), fresh = DataAsset::Create<Menu>();
  EXPECT_EQ(copy->GetName() + " " + copy->heard.at(0), "today enabled fish");
  EXPECT_EQ(fresh->heard.at(0), "enabled soup");
  DestroyImmediate(fresh);
  DestroyImmediate(fresh);
  EXPECT_EQ(fresh->heard, (std::vector<std::string>{"enabled soup", "disabled", "destroyed"}));
}

TEST_F(ContentTest, WhatCannotBeAnAssetIsRefusedWithItsFile) {
  for (std::string name : {"SceneObject", "Transform", "EngineObject", "Kestrum.Gone"}) {
    LogCapture log;
    EXPECT_FALSE(SceneReader(ContentText(name + " a", "a.asset"), assets).ReadAsset()) << name;
    EXPECT_TRUE(log.Contains("a.asset:1: ")) << name;
  }
  EXPECT_TRUE(SceneManager::GetAllRoots().empty());
}

TEST_F(ContentTest, AuthoredEventsCallByName) {
  LogCapture log;
  auto bell = Read(R"(
object bell &bell
  scene_tests.Bell &own
    onRing:
      calls:
        - {target: &own method: Say argument: hello}
        - {target: &own method: Break}
        - {target: &own method: Volume argument: 7}
        - {target: &own method: Volume}
        - {target: &own method: colour argument: "0 1 0 0.5"}
        - {target: &own method: colour argument: "no colour"}
        - {target: &own method: Show object: &bell}
        - {target: &own method: Show object: none}
        - {target: &own method: Sing}
        - {target: &bell method: SetActive argument: false}
    onCount:
      calls: [{target: &own method: Add passesArgument: true} {target: &own method: Say passesArgument: true}]
)")[0]
                  ->GetComponent<Bell>();
  Action<> listener = {bell, &Bell::Ring};
  bell->onRing->AddListener(listener);
  bell->onRing->Invoke();
  bell->onCount->Invoke(3);
  EXPECT_EQ(bell->heard,
            (std::vector<std::string>{"hello", "volume 7", "volume 0", "bell", "nothing", "ring", "+3", "3"}));
  EXPECT_EQ(bell->colour, (Color{0, 1, 0, 0.5f}));
  EXPECT_FALSE(bell->GetSceneObject()->GetActiveSelf());
  EXPECT_EQ(log.Lines(),
            (std::vector<std::string>{"InvalidOperationException: broken", "FormatException: \"no\" is no number",
                                      "There is no Sing on bell (Bell)"}));
}

TEST_F(ContentTest, MessagesReachMethodsByName) {
  LogCapture log;
  auto tower = New<SceneObject>("tower"), room = New<SceneObject>("room");
  room->GetTransform()->SetParent(tower->GetTransform());
  auto upper = tower->AddComponent<Bell>(), lower = room->AddComponent<Bell>(), second = room->AddComponent<Bell>();
  room->SendMessage("Break");
  room->SendMessage("Ring", 5);
  room->SendMessage("Say", "hi", true);
  room->SendMessageUpwards("Add", "12");
  room->SendMessage("Dance");
  room->SendMessage("colour", "1 1 1 1");
  room->SendMessageUpwards("Dance", 1, true);
  EXPECT_EQ(lower->heard, (std::vector<std::string>{"ring", "hi", "+12"}));
  EXPECT_EQ(second->heard, lower->heard);
  EXPECT_EQ(upper->heard, std::vector<std::string>{"+12"});
  EXPECT_EQ(lower->colour, Color()) << "it calls methods alone";
  EXPECT_EQ(log.Lines(LogType::Error), std::vector<std::string>{"Nothing on room or above it receives Dance"});
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 2u);
}

TEST_F(ContentTest, DamageIsNamedWithItsLineAndTheRestLoads) {
  struct Case {
    const char* line;
    const char* error;
  };
  for (const Case& c : {
           Case{"    count: many", "\"many\" is no whole number that fits here"},
           {"    count: 3 4", "a list is no whole number that fits here"},
           {"    count: 99999999999", "\"99999999999\" is no whole number that fits here"},
           {"    wood: Iron", "\"Iron\" is no Wood: Oak, Pine"},
           {"    size: (1 2", "a ) is missing"},
           {"    size: 1 2 3 4", "too many values for a Vector3"},
           {"    title: \"open", "a text does not end"},
           {"    lamp: &nobody", "there is no &nobody"},
           {"    neighbour: &lamp", "&lamp is no Cupboard"},
           {"    picture: @\"walls/no.png\"", "there is no Picture at \"walls/no.png\""},
           {"    first: !scene_tests.Dance", "there is no class scene_tests.Dance"},
           {"    first: !scene_tests.Finish", "scene_tests.Finish is no Step"},
           {"    handle: {}", "a kind of Handle is missing: !scene_tests.Knob"},
           {"    doors: 2", "scene_tests.Cupboard has no \"doors\""},
           {"    runs: 2", "scene_tests.Cupboard lets no content set \"runs\""},
           {"    weight: 4", "\"weight\" is there twice"},
           {"    prices: {a: 1, a: 2}", "a key is there twice"},
           {"    numbers: 5", "a list is expected: [ ]"},
           {"  Kestrum.Gone\n    x: 1", "there is no class Kestrum.Gone"},
           {"  scene_tests.Finish", "scene_tests.Finish is no Component"},
           {"    steps: [!scene_tests.Dance {} !scene_tests.Say {}]", "there is no class scene_tests.Dance"},
           {"    count 1", "a colon is missing behind \"count\""},
           {"\tcount: 1", "tabs cannot indent, use spaces"},
       }) {
    LogCapture log;
    std::string text = std::string("object room &room\n  scene_tests.Cupboard\n    weight: 3\n") + c.line +
                       "\n  object lamp &lamp\n    active: false\n";
    auto objects = Read(text);
    EXPECT_EQ(log.Lines(), std::vector<std::string>{std::string("hall.scene:4: ") + c.error}) << c.line;
    ASSERT_EQ(objects.size(), 1u) << c.line;
    EXPECT_EQ(objects[0]->GetComponent<Cupboard>()->weight, 3) << c.line;
    for (const Ref<Step>& step : objects[0]->GetComponent<Cupboard>()->steps) EXPECT_TRUE(step) << c.line;
    EXPECT_TRUE(objects[0]->GetTransform()->Find("lamp")) << c.line;
  }
  // A field that is gone, in content of an older packer.
  LogCapture log;
  Read("object room\n  scene_tests.Cupboard\n    doors: none");
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
  EXPECT_THROW(SceneReader::ReadRecord(TypeOf<Quaternion>(), "0 0 20"), FormatException) << "these are degrees";
}

TEST_F(ContentTest, NoDamageCrashes) {
  LogCapture log;
  std::mt19937 random(1);
  const std::string signs = " \n\t\"\\()[]{}&@!:-#,.0aé\xff";
  int64_t live = 0;
  for (int i = 0; i < 1500; ++i) {
    std::string text = kRoom;
    for (int changes = 1 + int(random() % 4); changes > 0; --changes) {
      size_t at = random() % text.size();
      switch (random() % 3) {
        case 0: text[at] = signs[random() % signs.size()]; break;
        case 1: text.erase(at, 1 + random() % 30); break;
        default: text.insert(at, text.substr(random() % text.size(), random() % 40));
      }
      if (text.empty()) break;
    }
    for (auto& object : SceneReader(ContentText(text, "x"), assets).ReadObjects()) DestroyImmediate(object);
    log.Clear();
    if (i == 10) live = Object::GetLiveCount();
    if (i > 10) ASSERT_EQ(Object::GetLiveCount(), live) << text;
  }
  std::string deep = "object a\n  scene_tests.Cupboard\n    points: " + std::string(100000, '[');
  for (int i = 0; i < 2000; ++i) deep += "\n" + std::string(i, ' ') + "object b";
  Read(deep);
}

}  // namespace scene_tests
