/*
 * Tests how authored data reaches components and how registered scene objects are found. The first
 * part converts texts to typed values. The Authored fixture then binds an entity to a scene object
 * that carries SECSData, so that AddComp fills the fields of the new component from it. The
 * Registry fixture builds trees of objects with a RegisterObject each and looks them up by id and
 * by a path of names.
 */
#include "engine/core/Describe.h"
#include "engine/math/Color.h"
#include "sub-apps/frwk/data/FRWKObjectRegistry.h"
#include "sub-apps/frwk/data/SECSData.h"
#include "sub-apps/frwk/tests/Things.h"
#include "tests/support/LogCapture.h"

namespace frwk_tests {

TEST(AuthoredValues, AreReadFromTheirTexts) {
  using T = FieldType;
  // Commas are dropped from single numbers, so "1,5" is 15, but they separate the parts of vectors
  // and colours. There, empty parts are skipped, as "1.5,,-2" shows, and surplus ones are ignored,
  // as "1, 2,3,x" shows. Too few parts, or a colour part of 256, give the default value and an
  // error. An empty text gives the default silently.
  struct {
    T type;
    const char* text;
    rt::Box value;
    bool isLogged = false;
  } cases[] = {
      {T::Int, " -1,200.00 ", -1200},
      {T::Int, "1.5", 0, true},
      {T::Int, "", 0},
      {T::Float, "1,5", 15.0f},
      {T::Float, "2e3", 2000.0f},
      {T::Float, "x", 0.0f, true},
      {T::Bool, "TRUE", true},
      {T::Bool, "1", true},
      {T::Bool, "yes", false},
      {T::String, " a ", " a "},
      {T::Vector2, "1.5,,-2", rt::Vector2{1.5f, -2}},
      {T::Vector3, "1,2", rt::Vector3(), true},
      {T::Vector3, "1, 2,3,x", rt::Vector3{1, 2, 3}},
      {T::Vector4, " ", rt::Vector4()},
      {T::Color, "255,128,0,255", rt::Color{1, 128 / 255.0f, 0, 1}},
      {T::Color, "255,128,0", rt::Color(), true},
      {T::Color, "255,256,0,0", rt::Color(), true},
  };
  for (auto& each : cases) {
    rt::LogCapture log;
    rt::Box value = SECSDataItemField::ConvertVal({.fieldName = "f", .type = each.type, .value = each.text});
    EXPECT_EQ(value, each.value) << each.text << " gives " << value.ToString();
    // Stays empty for the cases that are not logged, so they also have to be silent.
    Lines expected;
    if (each.isLogged) expected.push_back(std::string("在转换名为：f 的字段时遇到非法的数值：") + each.text);
    EXPECT_EQ(log.Lines(), expected);
  }
  EXPECT_EQ(SECSDataItemField::ConvertVal({.type = T::IntArray, .valueArr = {"1", "2"}}), rt::Box(std::vector{1, 2}));
  EXPECT_THROW(SECSDataItemField::ConvertVal({.type = T(18)}), rt::IndexOutOfRangeException);
}

enum class Shade { Paper, Glass };
RT_ENUM(Shade, Paper, Glass)

class Lamp : public SComp {
  RT_OBJECT(Lamp)
  int speed = 7;
  std::vector<int> steps;
  std::vector<double> angles;
  Shade shade = Shade::Paper;
  rt::Ref<rt::SceneObject> bulb;
  std::string seen;

 private:
  float _glow = 0;
  // Records the values at the moment of awakening. "7 0" therefore means that only the defaults
  // were there.
  void Awaken(std::vector<rt::Box>) override { seen = std::to_string(speed) + " " + std::to_string(int(_glow)); }
};
// Has no fields of its own, so data for it has to reach those of its base.
class RedLamp : public Lamp {
  RT_OBJECT(RedLamp)
};

class Authored : public Runtime {
 protected:
  // The members are made in this order: `data` needs `object`, and the constructor's body needs
  // them all.
  Ref<Hall> hall = New<Hall>();
  Ref<rt::SceneObject> object = New<rt::SceneObject>("lamp");
  Ref<SECSData> data = object->AddComponent<SECSData>();
  Ref<SEntity> entity;
  Authored() {
    SWorld::SwitchScene("game", hall);
    entity = hall->AddEntity("x");
    entity->SetSceneObject(object);
    // Drops what the setup logged, because the tests compare the whole log.
    log.Clear();
  }
  ~Authored() override { SWorld::SwitchScene(); }
};

TEST_F(Authored, ValuesAreThereWhenAComponentAwakes) {
  using T = FieldType;
  // Mixes values that fit with some that need care: a hidden field, integers for a vector of
  // doubles, and the number 1 for an enum, which becomes Glass. The missing object gives a warning
  // and the unknown field "size" an error; neither keeps the other fields from being set.
  data->entries = {{.typeName = "RedLamp",
                    .fields = {{"speed", T::Int, "3"},
                               {"_glow", T::Float, "4"},
                               {"updateEnabled", T::Bool, "1"},
                               {"steps", T::IntArray, "", {"1", "2"}},
                               {"angles", T::IntArray, "", {"1", "2"}},
                               {"shade", T::Int, "1"},
                               {"bulb", T::Object},
                               {"size", T::Int, "1"}}}};
  Ref<RedLamp> lamp = entity->AddComp<RedLamp>();
  EXPECT_EQ(lamp->seen, "3 4");
  EXPECT_EQ(lamp->steps, (std::vector{1, 2}));
  EXPECT_EQ(lamp->angles, (std::vector{1.0, 2.0}));
  EXPECT_EQ(lamp->shade, Shade::Glass);
  EXPECT_TRUE(lamp->updateEnabled);
  EXPECT_EQ(Errors(), (Lines{"名为：RedLamp的SECSData包含了目标类型不存在的字段名：size"}));
  EXPECT_EQ(log.Lines(rt::LogType::Warning),
            (Lines{"className: frwk_tests.RedLamp, fieldName: bulb, go: lamp  is null"}));
  // No entry names Lamp itself, so the data for RedLamp is not applied and the defaults stay.
  EXPECT_EQ(entity->AddComp<Lamp>()->seen, "7 0");
}

// An entry with the full class name goes before one with the short name, though entry 0 comes
// earlier in the list. The name "b" finds nothing, since entry 2, which has no name, does not
// stand in for it. An empty name takes the first entry of the class, named or not, which is 1.
TEST_F(Authored, ValuesBelongToOneClassAndName) {
  data->entries = {
      {.typeName = "Lamp"}, {.typeName = "frwk_tests.Lamp", .compName = "a"}, {.typeName = "frwk_tests.Lamp"}};
  auto indexFor = [&](const std::string& name) {
    SECSDataItem* item = data->GetData("frwk_tests.Lamp", name);
    return item ? int(item - data->entries.data()) : -1;
  };
  EXPECT_EQ(indexFor("a"), 1);
  EXPECT_EQ(indexFor("b"), -1);
  EXPECT_EQ(indexFor(""), 1);
  // The short name serves a class of another namespace when no full name fits.
  EXPECT_EQ(data->GetData("Town.Lamp", "")->typeName, "Lamp");
}

TEST_F(Authored, ValuesThatDoNotFitAreRefused) {
  data->entries = {{.typeName = "Lamp", .fields = {{"steps", FieldType::StringArray, "", {"1"}}}}};
  Ref<Lamp> lamp = entity->AddComp<Lamp>();
  // AddComp logs the error and still returns the component, whereas the direct call below lets it
  // through.
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  try {
    lamp->ReadDataFromSceneObject();
    FAIL();
  } catch (const rt::InvalidCastException& error) {
    EXPECT_EQ(error.GetMessage(), "className: frwk_tests.Lamp\nfieldName: steps\ngo: lamp (SceneObject)");
  }
  // The field wants a SceneObject, but the reference is to a component, so the cast is refused.
  data->entries = {{.typeName = "Lamp", .fields = {{.fieldName = "bulb", .type = FieldType::Object, .objRef = data}}}};
  EXPECT_THROW(lamp->ReadDataFromSceneObject(), rt::InvalidCastException);
}

TEST_F(Authored, PlainValuesAreFoundByKey) {
  Ref<Lamp> lamp = entity->AddComp<Lamp>();
  EXPECT_TRUE(lamp->GetSimpleData("speed").IsEmpty());
  auto simple = object->AddComponent<SSimpleData>();
  simple->fields = {{"speed", FieldType::Int, "3"}, {.fieldName = "at", .type = FieldType::Object, .objRef = data}};
  // The fields were filled after the component was added, so they have to be read in again.
  simple->ReInit();
  EXPECT_EQ(lamp->GetSimpleData<int>("speed"), 3);
  // "at" refers to the SECSData. The SSimpleData that is asked for is found beside it, on the same
  // scene object.
  EXPECT_EQ(lamp->GetSimpleDataComponent<SSimpleData>("at"), simple);
  EXPECT_TRUE(lamp->GetSimpleDataComponent<SSimpleData>("speed").IsNull());
}

// The registry

class Registry : public Runtime {
 protected:
  Ref<rt::SceneObject> Make(const std::string& name, const Ref<rt::SceneObject>& parent = nullptr, bool active = true) {
    auto object = New<rt::SceneObject>(name);
    // Activation is what registers an object, so the id, the name and the parent have to be in
    // place before it.
    object->SetActive(false);
    if (parent) object->GetTransform()->SetParent(parent->GetTransform());
    Register(object, name);
    object->SetActive(active);
    return object;
  }
  void Register(const Ref<rt::SceneObject>& object, const std::string& name) {
    auto registered = object->AddComponent<RegisterObject>();
    // Sets the fields through their type description, by name, as the editor's data would not be
    // there in a test.
    auto set = [&](const char* field, const rt::Box& value) {
      rt::Type::Found found = RegisterObject::StaticType().FindField(field);
      found->Set(registered.Get(), value);
    };
    set("_id", "id-" + name);
    set("_goNameAsName", true);
  }
  Ref<rt::SceneObject> ByName(const Ref<rt::SceneObject>& from, Lines path, bool strict = false) {
    return FRWKObjectRegistry::GetByName(from, path, strict);
  }
  Ref<rt::SceneObject> ById(const std::string& name) { return FRWKObjectRegistry::GetByID("id-" + name); }
};

TEST_F(Registry, FindsObjectsByIdAndByPath) {
  auto room = Make("room", nullptr, false);
  auto table = Make("table", room);
  auto cloth = New<rt::SceneObject>("cloth");
  cloth->GetTransform()->SetParent(table->GetTransform());
  auto cup = Make("cup", cloth, false);  // inactive: registered with the room
  EXPECT_FALSE(ById("cup"));
  room->SetActive(true);
  EXPECT_EQ(ById("cup"), cup);
  // "cloth" is not registered, so the path passes over it. The strict search wants each step to be
  // a direct child and finds nothing.
  EXPECT_EQ(ByName(room, {"table", "cup"}), cup);
  EXPECT_FALSE(ByName(room, {"table", "cup"}, true));
  // "table" is registered and lies between the two, so it cannot be left out of the path.
  EXPECT_FALSE(ByName(room, {"cup"}));
  EXPECT_EQ(ByName(room, {}), room);
  cup->GetTransform()->SetParent(room->GetTransform());
  cup->SetActive(true);
  EXPECT_EQ(ByName(room, {"cup"}), cup);
  cup->GetTransform()->SetParent(table->GetTransform());
  EXPECT_EQ(ByName(room, {"table", "cup"}, true), cup);

  // Takes the whole tree along, and with it the cup's id.
  rt::DestroyImmediate(room);
  EXPECT_FALSE(ById("cup"));
}

TEST_F(Registry, KeepsTheFirstOfAnId) {
  auto first = Make("a"), second = Make("a");
  EXPECT_EQ(Errors(), (Lines{"duplicated id: id-a, stop registering."}));
  // The refused object must not take the id of the first one with it when it goes.
  rt::DestroyImmediate(second);
  EXPECT_EQ(ById("a"), first);
  rt::DestroyImmediate(first);
  EXPECT_EQ(Make("a"), ById("a"));
}

TEST_F(Registry, ForgetsOnlyWhatIsGone) {
  auto room = Make("room");
  auto old = Make("cup", room);
  rt::DestroyImmediate(old);
  auto cup = Make("cup", room);
  EXPECT_EQ(ByName(room, {"cup"}), cup);

  // The new component has no id or name set. What was registered below the room has to survive the
  // exchange all the same.
  room->AddComponent<RegisterObject>();  // takes the place of the first one
  EXPECT_EQ(room->GetComponents<RegisterObject>().size(), 1u);
  EXPECT_EQ(ById("cup"), cup);
  EXPECT_EQ(ByName(room, {"cup"}), cup);
}

// Fields are found by these descriptions, so one that is not listed here would count as missing
// from the class.
RT_CLASS(Lamp, RT_BASES(Ferrowick::SComp), RT_FIELD(speed), RT_FIELD(steps), RT_FIELD(angles), RT_FIELD(shade),
         RT_FIELD(bulb), RT_FIELD(_glow).Hidden());
RT_CLASS(RedLamp, RT_BASES(Lamp));

}  // namespace frwk_tests
