/*
 * Checks variables, the type questions of VariablesUtil, and the list and map classes through
 * their visible behaviour. The Variables fixture gives the variables of a test one scene object
 * and one error collector; Initialized attaches a variable to both and hands it back, so calls
 * nest, and Errors turns the collected records into text to compare. The tests of lists and maps
 * need no fixture. Several expectations compare a whole sequence of events or records, so the
 * order of the statements above them matters.
 */
#include "engine/core/Describe.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/variables/LogicUnitRef.h"
#include "scripting/quilox/variables/VRef.h"
#include "scripting/quilox/variables/VariablesUtil.h"
#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Quillfox {

// Starts `speed` at 1, so that the loading test can tell a source stored as none, which reads as
// 0, from a field that was left alone.
class Holder : public rt::Component {
  RT_OBJECT(Holder)
  rt::Ref<FloatRef> speed = VRef::Basic::Float(1);
  std::vector<rt::Ref<VariableReferenceBase>> any;
};

namespace {

using Lines = std::vector<std::string>;
using Util = VariablesUtil;

// Throws different exceptions for reading and writing, so that a record shows which of the two
// failed.
class BrokenSource : public IReferenceTypeOf<float> {
  RT_LOCAL_OBJECT(BrokenSource, IReferenceTypeOf<float>)
  float GetValue() override { throw rt::FormatException("unreadable"); }
  bool SetValue(const float&) override { throw rt::IOException("unwritable"); }
};

class Variables : public testing::Test {
 protected:
  template <class T>
  rt::Ref<T> Initialized(rt::Ref<T> variable, bool onlyEssentials = false, const char* name = "field") {
    variable->Initialize({root, collector, name}, onlyEssentials);
    return variable;
  }
  Lines Errors() {
    Lines lines;
    for (const auto& error : collector->GetErrors()) lines.push_back(error->ToString());
    return lines;
  }
  // Declared first, so that it is built before the scene object and the collector and destroyed
  // after them.
  rt::TestLoop loop;
  rt::Ref<rt::SceneObject> root = rt::New<rt::SceneObject>("root");
  rt::Ref<BasicErrorCollector> collector = rt::New<BasicErrorCollector>();
};

TEST_F(Variables, EveryKindIsFoundByNameAndStartsOnItsOwnSource) {
#define NAME(Name, T) #Name,
#define NAMES(Kind, T) QUILLFOX_FORMS(NAME, Kind, T)
  for (std::string name : {QUILLFOX_KINDS(NAMES) "LogicUnit"}) {
    SCOPED_TRACE(name);
    const rt::Type* type = rt::Type::Find("Quillfox." + name + "Ref");
    const rt::Type* source = rt::Type::Find("Quillfox.Basic" + name + "RefType");
    ASSERT_TRUE(type && source);
    auto variable = Initialized(rt::Cast<VariableReferenceBase>(type->Make()));
    // The prefix also covers the list and map forms. These kinds start without a source, and a
    // variable without one counts as read-only.
    bool hasSource = !name.starts_with("EaseEval") && !name.starts_with("Gradient");
    EXPECT_EQ(variable->GetSourceType(), hasSource ? source : nullptr);
    EXPECT_EQ(variable->GetIsReadOnly(), !hasSource);
    EXPECT_EQ(Util::GetValueType(*type), &variable->GetValueType());
    EXPECT_EQ(Util::IsVarRefMap(*type), name.find("Map") != name.npos);
    if (name.starts_with("Gradient") || name == "LogicUnit") {
      EXPECT_THROW(VRef::Basic::CreateInstance(variable->GetValueType()), rt::ArgumentException);
    } else {
      EXPECT_EQ(&VRef::Basic::CreateInstance(variable->GetValueType())->GetType(), type);
    }
  }
  EXPECT_EQ(Errors(), Lines());
}

TEST_F(Variables, OnlyATypedSourceServesBeforeInitialisation) {
  auto color = rt::New<ColorRef>();
  // This write is lost: the variable reads as Color() until it is initialised and as White
  // afterwards.
  color->SetValue(rt::Color::Black());
  EXPECT_EQ(color->GetValue(), rt::Color());
  EXPECT_EQ(Initialized(color)->GetValue(), rt::Color::White());
  // Declared by its untyped interface, so that the variable takes the source as such and reads 0
  // until Initialize; the 7 below is readable at once.
  rt::Ref<IReferenceType> untyped = rt::New<BasicIntRefType>(4);
  EXPECT_EQ(rt::New<IntRef>(untyped)->GetValue(), 0);
  EXPECT_EQ(Initialized(rt::New<IntRef>(untyped))->GetValue(), 4);

  auto seven = rt::New<IntRef>(7);
  EXPECT_EQ(seven->GetValue(), 7);
  EXPECT_TRUE(VariableReferenceExtensions::CheckValid(seven));
  EXPECT_FALSE(VariableReferenceExtensions::CheckValid(seven, true));
  // The second Initialize does not rename the variable, as the message below still says "first".
  Initialized(Initialized(seven, false, "first"), false, "second");
  try {
    VariableReferenceExtensions::CheckWritable(seven);
    ADD_FAILURE();
  } catch (const VariableInvalidException& error) {
    EXPECT_EQ(error.GetMessage(), "变量first无法满足可写的要求");
  }
  VariableReferenceExtensions::CheckWritable(rt::New<GradientRef>());
}

TEST_F(Variables, FailuresOfTheSourceBecomeRecords) {
  auto broken = Initialized(rt::New<FloatRef>(rt::New<BrokenSource>()));
  EXPECT_EQ(broken->GetValue(), 0);
  broken->SetValue(1);
  // An int source under a float variable fails the typed read, which gives 0 and a record, while
  // the raw read returns the boxed 3 and adds none.
  auto mismatched = Initialized(rt::New<FloatRef>(rt::New<BasicIntRefType>(3)));
  EXPECT_EQ(mismatched->GetValue(), 0);
  EXPECT_EQ(mismatched->GetRawValue(), rt::Box(3));
  mismatched->SetRawValue({});
  // Records follow the order of the failing calls. A source of class BasicIntRefType appears as
  // BasicInt, while BrokenSource, without that ending, keeps its name.
  EXPECT_EQ(Errors(), (Lines{"EX: [FormatException] unreadable\nVAR: field, REF: BrokenSource\n",
                             "EX: [IOException] unwritable\nVAR: field, REF: BrokenSource\n",
                             "EX: [InvalidOperationException] _referenceType must implement IReferenceType<Single>!\n"
                             "VAR: field, REF: BasicInt\n",
                             "EX: [InvalidCastException] cannot write none to a Int32\nVAR: field, REF: BasicInt\n"}));
}

TEST_F(Variables, ChangesRaiseBothEventsAfterAFirstFullInitialisation) {
  Lines heard;
  auto listen = [&](rt::Ref<FloatRef> variable) {
    variable->GetOnValueChanged()->AddListener([&](float value) { heard.push_back(fmt::format("{}", value)); });
    // The typed event hides the one of the base class, so it takes a qualified call to reach it.
    variable->VariableReferenceBase::GetOnValueChanged()->AddListener([&] { heard.push_back("untyped"); });
    return variable;
  };
  // First initialised with only the essentials, this variable stays silent even after the full
  // initialisation, so nothing of its 1 is heard below.
  Initialized(Initialized(listen(VRef::Basic::Float(0)), true))->SetValue(1);
  Initialized(listen(VRef::Basic::Float(0)))->SetValue(2);
  auto variable = listen(Initialized(VRef::Basic::Float(0)));
  // The first 0 equals the held value and the second NaN counts as equal to the first, though NaN
  // == NaN is false, so one change is heard.
  for (float value : {0.f, NAN, NAN}) variable->SetRawValue(value);
  EXPECT_EQ(heard, (Lines{"untyped", "2", "untyped", "nan"}));

  // The untyped event is raised first, so this drops the test's reference in the middle of
  // SetValue; the typed listener must still hear 3.
  variable->VariableReferenceBase::GetOnValueChanged()->AddListener([&] { variable = nullptr; });
  variable->SetValue(3);
  EXPECT_EQ(heard.back(), "3");

  // A listener that takes the value back does not hear of that: it would else give a present twice. Meant so, as
  // docs/scripting.md says.
  heard.clear();
  auto presents = listen(Initialized(VRef::Basic::Float(0)));
  presents->GetOnValueChanged()->AddListener([&](float) { presents->SetValue(0); });
  presents->SetValue(1);
  // Writing 1 gives "untyped" and "1"; the nested write of 0 adds "untyped" but no "0".
  EXPECT_EQ(heard, (Lines{"untyped", "1", "untyped"}));

  auto counter = Initialized(VRef::Basic::Int(0));
  int64_t before = test_support::CountAllocations();
  counter->SetValue(counter->GetValue() + 1);
  EXPECT_EQ(test_support::CountAllocations(), before);
}

TEST_F(Variables, ConvertAndCount) {
  EXPECT_EQ(int(*VRef::Basic::Float(-2.7f)), -2);
  float number = *VRef::Basic::Int(3);
  rt::Vector4 longer = *VRef::Basic::Vector3({1, 2, 3});
  rt::Vector2 shorter = *VRef::Basic::Vector3({1, 2, 3});
  // Channels are clamped and rounded: 0.5 * 255 = 127.5 gives 128, 1.2 gives 255 and -0.1 gives 0.
  rt::Color32 bytes = *VRef::Basic::Color({0.5f, 1.2f, -0.1f, 1});
  EXPECT_EQ(std::tuple(number, longer, shorter, bytes),
            std::tuple(3.f, rt::Vector4{1, 2, 3, 0}, rt::Vector2{1, 2}, rt::Color32{128, 255, 0, 255}));

  auto list = NewList<int>({1, 2});
  auto variable = VRef::Basic::IntList(list);
  // The variable shares the list instead of copying it, so an item added later is counted.
  list->Add(3);
  EXPECT_EQ(variable->GetCount(), 3);
  EXPECT_THROW(Initialized(rt::New<IntMapRef>())->GetCount(), rt::NotImplementedException);
}

TEST_F(Variables, AreMadeByValueType) {
  auto five = VRef::Basic::CreateInstance(rt::TypeOf<int>(), 5, true);
  EXPECT_TRUE(rt::Cast<IntRef>(five)->GetValue() == 5 && five->GetIsReadOnly());
  EXPECT_EQ(VRef::Basic::CreateInstance(rt::TypeOf<rt::Color>())->GetRawValue(), rt::Box(rt::Color::White()));
  EXPECT_EQ(VRef::Basic::CreateInstance<Text>(std::nullopt)->GetValue(), std::nullopt);
  auto map = rt::New<StringKeyMapInt>();
  EXPECT_EQ(VRef::Basic::CreateInstance<rt::Ref<StringKeyMapInt>>(map)->GetValue(), map);
  EXPECT_THROW(VRef::Basic::CreateInstance(rt::TypeOf<int>(), "five"), rt::InvalidCastException);
  EXPECT_THROW(VRef::Basic::CreateInstance(rt::TypeOf<double>()), rt::ArgumentException);
}

class IntToText : public rt::Object, public ITypeConverter {
  RT_LOCAL_OBJECT(IntToText, ITypeConverter)
  int GetCode() const override { return 1; }
  ConversionMode GetConversionMode() const override { return ConversionMode::Explicit; }
  const rt::Type& GetTypeFrom() const override { return rt::TypeOf<int>(); }
  const rt::Type& GetTypeTo() const override { return rt::TypeOf<std::string>(); }
  rt::Box Convert(const rt::Box& from) override { return from.ToString(); }
};

TEST_F(Variables, TypeTests) {
  const rt::Type &single = IntRef::StaticType(), &list = IntListRef::StaticType(), &map = IntMapRef::StaticType(),
                 &floats = FloatMapRef::StaticType(), &other = Holder::StaticType();
  EXPECT_EQ(Util::GetVarRefType(StringKeyMap<int>::StaticType()), &map);
  EXPECT_EQ(Util::GetVarRefType(StringKeyMapInt::StaticType()), nullptr);
  EXPECT_EQ(Util::GetGenericBaseType(&map, Util::varRefTypeGeneric(), 1), nullptr);
  EXPECT_EQ(Util::GetGenericBaseType(&map, Util::varRefTypeGeneric(), 2),
            &VariableReferenceBaseOf<rt::Ref<StringKeyMapInt>>::StaticType());
  EXPECT_THROW(Util::GetGenericBaseType(&map, single), rt::ArgumentException);
  EXPECT_TRUE(Util::IsVarRefList(list) && !Util::IsVarRefCollection(single) && !Util::IsVarRefCollection(other));
  EXPECT_TRUE(Util::IsElementVarRefTypeMatch(IntMapListRef::StaticType(), single));
  // With `throws`, a list that does not match still gives false, whereas the map on the next line
  // throws.
  EXPECT_FALSE(Util::IsElementVarRefTypeMatch(list, FloatRef::StaticType(), true));
  EXPECT_THROW(Util::IsElementVarRefTypeMatch(floats, single, true), rt::ArgumentException);
  EXPECT_TRUE(Util::IsListMapElementTypeMatch(list, map, true));
  EXPECT_THROW(Util::IsListMapElementTypeMatch(list, floats, true), rt::ArgumentException);
  EXPECT_FALSE(Util::IsValueTypeMatch(other, other));

  auto inFilter = [](const rt::Type& type) { return Util::IsRefTypeInFilter(*rt::New<IntRef>(), std::array{&type}); };
  EXPECT_TRUE(inFilter(Util::basicRefTypeGeneric()) && inFilter(BasicIntRefType::StaticType()));
  EXPECT_FALSE(inFilter(BasicFloatRefType::StaticType()));

  auto converter = rt::New<IntToText>();
  ConversionCenter::Register(converter);
  // The converter is registered for std::string and found for Text, so the two count as one type
  // here; an implicit request does not find an explicit converter.
  EXPECT_TRUE((Util::CheckTypeCompatible<int, Text>(true, ConversionMode::Explicit)));
  EXPECT_FALSE((Util::CheckTypeCompatible<int, Text>(true, ConversionMode::Implicit)));
  EXPECT_FALSE((Util::CheckTypeCompatible<int, Text>(false, ConversionMode::Explicit)));
  EXPECT_TRUE(Util::CheckTypeCompatible<rt::Ref<rt::Component>>(other, false, ConversionMode::Implicit));
}

rt::Ref<rt::SceneObject> Read(std::string text) {
  return rt::SceneReader(rt::ContentText(std::move(text), "test.scene"), nullptr).ReadObjects().at(0);
}

TEST_F(Variables, AreAuthoredSavedAndCopied) {
  // Made before the first read, so that the last check covers messages of reading, writing and
  // copying.
  rt::LogCapture log;
  // Holds the awkward cases: no source, a null list beside a filled one, an empty string, a bare
  // none (null) beside a quoted "none" (text), and a reference to the object's own transform.
  auto first = Read(R"(object Lamp &lamp
  Quillfox.Holder
    speed:
      _referenceType: none
    any:
      - !Quillfox.IntMapListRef
        _referenceType: !Quillfox.BasicIntMapListRefType
          val:
            _keyList: [odd, absent]
            _valList:
              -
                items: [1 3]
              - none
      - !Quillfox.BoolListRef
        _referenceType: !Quillfox.BasicBoolListRefType
          val: {items: [false true]}
      - !Quillfox.StringListRef
        _referenceType: !Quillfox.BasicStringListRefType
          val: {items: ["" none "none"]}
      - !Quillfox.TransformRef
        _referenceType: !Quillfox.BasicTransformRefType
          val: &lamp
          _isReadOnly: true
)");
  auto saved = Read(rt::SceneWriter(nullptr).WriteObjects(std::array{first}));
  for (const auto& object : {rt::Copy(first), first, saved}) {
    auto holder = object->GetComponent<Holder>();
    EXPECT_EQ(holder->speed->GetValue(), 0);
    for (const auto& variable : holder->any) Initialized(variable);
    auto map = rt::Cast<IntMapListRef>(holder->any.at(0))->GetValue();
    EXPECT_EQ(map->Get("odd")->ToVector(), (std::vector{1, 3}));
    EXPECT_TRUE(map->ContainsKey("absent") && !map->Get("absent"));
    // Each object must own its list: the copy's is cleared first, and the original and the reread
    // one must still hold 1 and 3 in their turns.
    map->Get("odd")->Clear();
    EXPECT_EQ(rt::Cast<BoolListRef>(holder->any.at(1))->GetValue()->ToVector(), (std::vector{false, true}));
    EXPECT_EQ(rt::Cast<StringListRef>(holder->any.at(2))->GetValue()->ToVector(),
              (std::vector<Text>{"", std::nullopt, "none"}));
    EXPECT_EQ(rt::Cast<TransformRef>(holder->any.at(3))->GetValue(), object->GetTransform());
    EXPECT_TRUE(holder->any[3]->GetIsReadOnly());
    rt::DestroyImmediate(object);
  }
  EXPECT_EQ(log.Lines(), Lines());
}

TEST(List, TakesBoxesOfItsOwnTypeAndNoticesChangesDuringAWalk) {
  auto list = NewList<Text>({"a", "c"});
  list->InsertRaw(1, "b");
  list->AddRaw({});
  EXPECT_THROW(list->InsertRaw(0, 5), rt::InvalidCastException);
  list->RemoveAt(0);
  EXPECT_EQ(list->ToVector(), (std::vector<Text>{"b", "c", std::nullopt}));
  EXPECT_EQ(list->GetRaw(1), rt::Box("c"));
  EXPECT_THROW(list->Get(3), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(list->RemoveAt(-1), rt::ArgumentOutOfRangeException);
  // The walk fails at the step after the first Add; otherwise it would add an item for each one it
  // meets and never end.
  EXPECT_THROW(for (Text item : *list) list->Add(item), rt::InvalidOperationException);
}

TEST(Map, KeepsOrderAndFailsAWalkOnlyForAddAndRemove) {
  auto map = rt::New<StringKeyMapInt>();
  map->AddRange({{"b", 1}, {"B", 2}});
  EXPECT_THROW(map->Add("b", 3), rt::ArgumentException);
  EXPECT_THROW(map->Add(std::nullopt, 3), rt::ArgumentNullException);
  std::string walked;
  for (auto entry : *map) {
    walked += fmt::format("{}{} ", entry.GetKey().value_or("-"), entry.GetValue());
    // Set adds a third entry during the walk, and the walk goes on to reach it. Neither this nor
    // the removal of a missing key ends it.
    map->Set(std::nullopt, 9);
    map->Remove("missing");
  }
  EXPECT_EQ(walked, "b1 B2 -9 ");
  auto walk = map->GetEnumerator();
  // The value must match as well as the key, so this removes nothing and the walk stays usable;
  // after the real removal not even Reset revives it.
  EXPECT_FALSE(map->RemovePair({"b", 2}));
  EXPECT_TRUE(walk.MoveNext());
  EXPECT_TRUE(map->RemovePair({"b", 1}));
  walk.Reset();
  EXPECT_THROW(walk.MoveNext(), rt::InvalidOperationException);

  rt::Ref<IMap> untyped = map;
  EXPECT_TRUE(untyped->GetKeys()[0] == rt::Box("B") && untyped->GetValues()[1] == rt::Box(9));
  StringKeyMapInt::Pair pairs[3];
  // Two entries remain: from index 2 of 3 there is room for one, index 4 lies outside, and from
  // index 1 they fit exactly.
  EXPECT_THROW(map->CopyTo(pairs, 2), rt::ArgumentException);
  EXPECT_THROW(map->CopyTo(pairs, 4), rt::IndexOutOfRangeException);
  map->CopyTo(pairs, 1);
  EXPECT_EQ(pairs[2].second, 9);
  EXPECT_THROW(map->GetEntry(2), rt::IndexOutOfRangeException);
}

TEST(Map, KeepsKeysAndValuesTogetherWhenTheStoredListsDifferInLength) {
  auto restored = [](std::vector<int> values) {
    auto map = rt::New<StringKeyMapInt>();
    auto store = [&](const char* name, rt::Box list) { map->GetType().FindField(name)->Set(map.Get(), list); };
    store("_keyList", std::vector<Text>{"a", "b", "c"});
    store("_valList", values);
    return map;
  };
  // With two values for three keys, Add fills in 0 for "c" before it appends 4; with five it drops
  // 7 and 8, or "d" would read 7.
  for (auto values : {std::vector{1, 2}, std::vector{1, 2, 0, 7, 8}}) {
    auto map = restored(values);
    map->Add("d", 4);
    EXPECT_EQ(std::pair(map->Get("c"), map->Get("d")), std::pair(0, 4));
  }
  auto map = restored({1});
  EXPECT_THROW(for (auto entry : *map) entry.GetKey(), rt::IndexOutOfRangeException);
  map->Set("b", 2);
  // The value of "c" is missing, so Remove throws, but its key is gone by then: two entries are
  // left and "b" keeps its 2.
  EXPECT_THROW(map->Remove("c"), rt::IndexOutOfRangeException);
  EXPECT_EQ(std::pair(map->GetCount(), map->Get("b")), std::pair(2, 2));
}

}  // namespace

RT_CLASS(Holder, RT_BASES(rt::Component), RT_FIELD(speed), RT_FIELD(any).With(rt::ByReference));

}  // namespace Quillfox
