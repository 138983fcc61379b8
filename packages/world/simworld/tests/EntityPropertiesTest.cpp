/*
 * Builds a lamp entity from scene text, ties it to a record and changes its properties, then reads
 * what that left behind: the notes that actions and signal probes write, the values in the record,
 * and the log. Actions and probes share one list of notes, so its order shows the order of
 * effects. The record belongs to the fixture and outlives a lamp, so a second lamp made from it
 * shows what the first one saved.
 */
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/tests/NoteAction.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// A property of a game, whose values may be of any type.
class AnyProperty : public EntityProps::EntityProperty, public virtual EntityProps::IEntityValueProperty {
  RT_OBJECT(AnyProperty)
  rt::Box GetRawValue() override { return _value; }
  // Stores the value before OnValueChanged, so a listener that reads GetRawValue gets the new one.
  // Nothing is compared, so setting an equal value counts as a change too.
  void SetRawValue(const rt::Box& value) override {
    _value = value;
    OnValueChanged();
  }

 private:
  rt::Box _value;
};

RT_CLASS(AnyProperty, RT_BASES(EntityProps::EntityProperty, EntityProps::IEntityValueProperty));

namespace {

using EntityProps::ITriggerProperty;
using EntityProps::ValueProperty;
using Lines = std::vector<std::string>;

// Indentation carries the structure: the list item stands at eight spaces and its fields at ten,
// so the text in actions must be indented by ten as well, which is why callers pass 10 to Notes.
std::string Property(const std::string& kind, const std::string& name, const std::string& actions = "") {
  return "        - !Kestrum.Nimbo.SimWorld.EntityProps." + kind + "Property\n          _name: " + name + "\n" +
         actions;
}

std::string Variable(const std::string& kind, const std::string& name) {
  return "          -\n            name: " + name + "\n            variable: !Quillfox." + kind + "Ref\n";
}

// Ends inside the _properties list, so Property entries must come next and _blackboard after them.
// As a plain pointer it can be joined to a std::string, but not to a literal, unless it is wrapped
// in a std::string first.
constexpr const char* kHead = "object Lamp\n  Kestrum.Nimbo.SimWorld.SWEntity\n    properties:\n      _properties:\n";

// Six properties share five variables: Flash, a Toggle, is backed by a Bool variable, and Ring has
// none, since a trigger holds no value.
std::string LampText() {
  return kHead + Property("Int", "Score", Notes("actionsOnChange", {"scored"}, 10)) + Property("String", "Title") +
         Property("Float", "Warmth") +
         Property("Bool", "Lit",
                  Notes("actionsOnChange", {"changed"}, 10) + Notes("onActions", {"on"}, 10) +
                      Notes("offActions", {"off"}, 10)) +
         Property("Toggle", "Flash", Notes("onActions", {"flash"}, 10) + Notes("offActions", {"dark"}, 10)) +
         Property("Trigger", "Ring", Notes("actionsOnTrigger", {"ring"}, 10)) +
         "      _blackboard:\n        _variables:\n" + Variable("Int", "Score") + Variable("String", "Title") +
         Variable("Float", "Warmth") + Variable("Bool", "Lit") + Variable("Bool", "Flash");
}

class EntityPropertiesTest : public testing::Test {
 protected:
  // Runs before the members are destroyed, so the loop and the log still exist while the processor
  // is disposed of.
  ~EntityPropertiesTest() override { actions->Dispose(); }

  // Makes a lamp that has this record, without a world around it.
  rt::Ref<SWEntity> MakeLamp(const rt::Ref<EntityData>& data, const std::string& text = LampText()) {
    // The lamp under test is a copy of what was read, so these tests also depend on properties and
    // blackboard surviving rt::Copy.
    rt::Ref<rt::SceneObject> original = rt::SceneReader(rt::ContentText(text, "lamp"), nullptr).ReadObjects().at(0);
    rt::Ref<SWEntity> lamp = rt::Copy(original)->GetComponent<SWEntity>();
    rt::DestroyImmediate(original);
    lamp->SetEntityData(data);
    // The properties are set up before InitializeByData brings in the values of the record.
    lamp->properties->Initialize(lamp, {lamp, lamp->GetErrorCollector(), {}}, false);
    lamp->properties->InitializeByData(data);
    return lamp;
  }
  template <class T>
  static rt::Ref<ValueProperty<T>> Get(const rt::Ref<SWEntity>& lamp, const char* name) {
    return rt::Cast<ValueProperty<T>>(lamp->properties->GetProperty(name));
  }
  // Goes through the interface that Bool, Toggle and Trigger properties share. On Lit it flips the
  // value, on Ring it just runs the actions.
  static void Fire(const rt::Ref<SWEntity>& lamp, const char* name) {
    rt::Cast<ITriggerProperty>(lamp->properties->GetProperty(name))->Trigger();
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<EntityActionProcessor> actions = rt::New<EntityActionProcessor>();
  rt::Ref<NoteActionPU> unit = NoteActionPU::Install();
  // A reference into unit, so it must be declared after it. Clearing it clears the list that the
  // actions write to.
  Lines& notes = unit->notes;
  // The id 42 is 2a in hexadecimal, the form in which it appears in signal topics.
  rt::Ref<EntityData> data = rt::New<EntityData>(42, "lamp", std::nullopt);
};

TEST_F(EntityPropertiesTest, AChangeIsSignalledThenAnsweredByActions) {
  rt::Ref<SWEntity> lamp = MakeLamp(data);
  Quillfox::SignalBus::Probe(
      "SimWorld/EntityEvent/Common/PropertyChanged/#", lamp, [&](const Quillfox::SignalTopicInfo& topic) {
        // Segments count from 0: SimWorld, EntityEvent, Common and PropertyChanged are 0 to 3, so
        // segment 4 is the first one covered by the wildcard, the entity's id.
        notes.push_back(std::string(topic.GetSegment(4)) + " " + EntityPropertyChangeSignalHelper::GetArgType(topic) +
                        " " + EntityPropertyChangeSignalHelper::GetPropertyName(topic));
      });
  Fire(lamp, "Lit");
  Fire(lamp, "Lit");
  Get<int>(lamp, "Score")->SetValue(5);
  // From here Lit still changes, but tells nobody. It goes false, true, false, then silently true,
  // which is why the third Fire leaves no note though the value ends as true.
  Get<bool>(lamp, "Lit")->SetSilent(true);
  Fire(lamp, "Lit");
  Fire(lamp, "Ring");
  // A property with a value signals first, then runs its general change actions, then those for on
  // or off. Ring runs its actions first and signals afterwards, with null as its type.
  EXPECT_EQ(notes, (Lines{"2a bool Lit", "changed", "on", "2a bool Lit", "changed", "off", "2a int Score", "scored",
                          "ring", "2a null Ring"}));
  EXPECT_TRUE(Get<bool>(lamp, "Lit")->GetValue());
  EXPECT_FALSE(lamp->properties->GetProperty("lit"));
}

TEST_F(EntityPropertiesTest, ValuesComeBackSilently) {
  rt::Ref<SWEntity> lamp = MakeLamp(data);
  // Making a lamp saves nothing; the record gets its property data with the first change.
  EXPECT_FALSE(data->GetPropertyData());
  Get<int>(lamp, "Score")->SetValue(5);
  Get<RecordText>(lamp, "Title")->SetValue("moon");
  Get<float>(lamp, "Warmth")->SetRawValue(0.5f);
  Fire(lamp, "Lit");
  data->GetPropertyData()->GetIntProps()->Set("Warmth", 7);  // it was an int property once
  // The lamp has no property of this name. Loading must pass over it, and over the int stored
  // under Warmth, and still find the float 0.5.
  data->GetPropertyData()->GetIntProps()->Set("Gone", 7);
  rt::DestroyImmediate(lamp->GetSceneObject());

  // Cleared before the second lamp is made, so that the empty list expected below proves that
  // restoring values runs no actions.
  notes.clear();
  lamp = MakeLamp(data);
  EXPECT_EQ(Get<int>(lamp, "Score")->GetValue(), 5);
  EXPECT_EQ(Get<RecordText>(lamp, "Title")->GetValue(), "moon");
  EXPECT_EQ(Get<float>(lamp, "Warmth")->GetValue(), 0.5f);
  EXPECT_TRUE(Get<bool>(lamp, "Lit")->GetValue());
  EXPECT_EQ(notes, Lines());
  // The silence ends with the loading: a new value is answered by actions and saved again.
  Get<int>(lamp, "Score")->SetValue(6);
  EXPECT_EQ(notes, Lines{"scored"});
  EXPECT_EQ(data->GetPropertyData()->GetIntProps()->Get("Score"), 6);
}

TEST_F(EntityPropertiesTest, ANameMayBeAnyText) {
  // The two names differ just in the order of + and #. The variables are listed in the opposite
  // order to the properties, so a match by position would tie each property to the wrong one.
  const std::string name = "HP +#1", quoted = '"' + name + '"', other = "\"HP #+1\"";
  rt::Ref<SWEntity> lamp = MakeLamp(
      data, kHead + Property("Int", other) + Property("Int", quoted, Notes("actionsOnChange", {"changed"}, 10)) +
                "      _blackboard:\n        _variables:\n" + Variable("Int", quoted) + Variable("Int", other));
  Get<int>(lamp, name.c_str())->SetValue(5);
  EXPECT_EQ(notes, Lines{"changed"});
  ASSERT_TRUE(data->GetPropertyData());
  EXPECT_EQ(data->GetPropertyData()->GetIntProps()->Get(name), 5);
  // A count of 1 shows that the change was not also saved for the other property.
  EXPECT_EQ(data->GetPropertyData()->GetIntProps()->GetCount(), 1);
}

// The variable does not report a change that is made while it reports another.
TEST_F(EntityPropertiesTest, APropertyThatSwitchesItselfOffIsSavedAsOff) {
  rt::Ref<SWEntity> lamp = MakeLamp(data);
  // Runs while Flash is still answering its switch to true. The nested change to false notes dark,
  // and the record must end with false, not with the true of the outer change.
  unit->acts["flash"] = [&](auto&) { Get<bool>(lamp, "Flash")->SetValue(false); };
  Fire(lamp, "Flash");
  EXPECT_EQ(notes, (Lines{"flash", "dark"}));
  EXPECT_FALSE(data->GetPropertyData()->GetBoolProps()->Get("Flash"));
}

TEST_F(EntityPropertiesTest, AValueThatAnotherListenerCorrectsIsSavedAsCorrected) {
  for (bool isTyped : {true, false}) {
    rt::Ref<SWEntity> lamp = MakeLamp(data);
    auto score = lamp->properties->GetBlackboard()->GetVariable<Quillfox::VariableReferenceBaseOf<int>>("Score");
    auto correct = [&] {
      // The limit also ends the recursion: 12 is set to 10, and the nested call finds 10, which is
      // not above 10.
      if (score->GetValue() > 10) score->SetValue(10);
    };
    // A variable has a typed and an untyped list of listeners. The untyped one must be named
    // through its base class, because the typed getter hides it.
    if (isTyped)
      score->GetOnValueChanged()->AddListener([&](int) { correct(); });
    else
      score->VariableReferenceBase::GetOnValueChanged()->AddListener([&] { correct(); });
    // The second pass would otherwise still see the notes of the first.
    notes.clear();
    Get<int>(lamp, "Score")->SetValue(12);
    EXPECT_EQ(data->GetPropertyData()->GetIntProps()->Get("Score"), 10);
    // One note for 12 and one for the corrected 10.
    EXPECT_EQ(notes, (Lines{"scored", "scored"}));
    // Both passes share the record. Left at 10, it would satisfy the check in the second pass
    // before anything was saved.
    Get<int>(lamp, "Score")->SetValue(0);
    rt::DestroyImmediate(lamp->GetSceneObject());
  }
}

TEST_F(EntityPropertiesTest, ListenersMayEndTheEntity) {
  rt::Ref<SWEntity> lamp = MakeLamp(data);
  // The signal comes before the actions, so the lamp is gone when they would be due: neither
  // changed nor on may be noted, and no exception logged.
  Quillfox::SignalBus::Probe("SimWorld/EntityEvent/Common/PropertyChanged/#", lamp,
                             [&] { rt::DestroyImmediate(lamp->GetSceneObject()); });
  Fire(lamp, "Lit");
  EXPECT_EQ(notes, Lines());
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

TEST_F(EntityPropertiesTest, OnlyWhatCanBeStoredIsSaved) {
  const std::string text =
      std::string(kHead) + "        - !Kestrum.Nimbo.SimWorld.Test.AnyProperty\n          _name: Place\n";
  // The first pass saves the vector, the second finds it restored from the same record.
  for (bool isBack : {false, true}) {
    rt::Ref<SWEntity> lamp = MakeLamp(data, text);
    auto place = rt::Cast<AnyProperty>(lamp->properties->GetProperty("Place"));
    if (isBack) EXPECT_EQ(place->GetRawValue(), rt::Box(rt::Vector3{1, 2, 3}));
    place->SetRawValue(rt::Vector3{1, 2, 3});
    // A reference to an entity cannot be stored. The failure is logged, not thrown, and the record
    // keeps the vector saved just before; one exception in each of two passes makes the 2 below.
    place->SetRawValue(lamp);
    EXPECT_EQ(data->GetPropertyData()->GetOtherProps()->Get("Place"), rt::Box(rt::Vector3{1, 2, 3}));
    rt::DestroyImmediate(lamp->GetSceneObject());
  }
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
}

TEST_F(EntityPropertiesTest, RecordsCanLieInTheDataPack) {
  struct Pack : rt::Object, Stowbin::SceneObjectFormatting::IStowbinDataLibrary {
    RT_LOCAL_OBJECT(Pack, Stowbin::SceneObjectFormatting::IStowbinDataLibrary)
    Stowbin::SceneObjectFormatting::DataMap GetData(const std::string& key) override { return entries[key]; }
    PackEntries entries;
  };
  const std::string text =
      kHead + Property("Int", "Score") + "      _blackboard:\n        _variables:\n" + Variable("Int", "Score");
  rt::Ref<rt::SceneObject> original = rt::SceneReader(rt::ContentText(text, "lamp"), nullptr).ReadObjects().at(0);
  auto pack = rt::New<Pack>();
  original->GetComponent<SWEntity>()->properties->MoveToPack("lamp@properties", pack->entries);
  EXPECT_FALSE(original->GetComponent<SWEntity>()->properties->GetProperty("Score"));
  // The properties have moved out of the original, so the pack must be registered before the
  // copy's properties are looked up.
  Stowbin::SceneObjectFormatting::StowbinDataLibraryMan::RegisterLibrary(kDataPackLibrary, pack);
  rt::Ref<SWEntity> lamp = rt::Copy(original)->GetComponent<SWEntity>();
  ASSERT_EQ(lamp->properties->GetProperties().size(), 1u);
  Get<int>(lamp, "Score")->SetValue(4);
  EXPECT_EQ(lamp->properties->GetBlackboard()->Get<int>("Score"), 4);
  rt::DestroyImmediate(original);
}

TEST_F(EntityPropertiesTest, AMissingVariableIsReportedOrMade) {
  rt::ContentText text(R"(object Lamp
  Kestrum.Nimbo.SimWorld.SWEntity
    properties:
      _properties:
        - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty
          _name: Score
)",
                       "lamp");
  rt::Ref<SWEntity> lamp = rt::SceneReader(text, nullptr).ReadObjects().at(0)->GetComponent<SWEntity>();
  // Without an error collector the missing variable is thrown as an exception. The property stays
  // usable all the same: it reads 0, and writing 3 reaches a blackboard variable that the text
  // does not list.
  EXPECT_THROW(lamp->properties->Initialize(lamp, {lamp, nullptr}, false), MissingReferenceException);
  EXPECT_EQ(Get<int>(lamp, "Score")->GetValue(), 0);
  Get<int>(lamp, "Score")->SetValue(3);
  EXPECT_EQ(lamp->properties->GetBlackboard()->Get<int>("Score"), 3);
  rt::DestroyImmediate(lamp->GetSceneObject());
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
