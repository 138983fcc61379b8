#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Text.h"
#include "engine/math/Color.h"
#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"
#include "engine/text/Guid.h"
#include "engine/text/Json.h"
#include "engine/text/Version.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonException.h"
#include "foundation/ksjson/KSJsonParser.h"
#include "foundation/ksjson/KSJsonSerializer.h"
#include "foundation/ksjson/TimeUtil.h"
#include "tests/support/LogCapture.h"

namespace ksjson_test {
using namespace Kestrum::Brio;

enum class Mood { Calm = 1, Wild = 2, Odd = 4 };
RT_ENUM(Mood, Calm, Wild, Odd)

struct Pet {
  RT_RECORD(Pet)
  std::string name;
  rt::DateTime born;
  rt::Vector3 home;
  std::vector<rt::Vector2> path;
  bool operator==(const Pet&) const = default;
};

struct Zoo {
  RT_RECORD(Zoo)
  int64_t id = 7;
  float scale = 1;
  std::vector<Pet> pets;
  std::vector<std::vector<int>> grid;
  rt::OrderedMap<std::string, Pet> byName;
  rt::TimeSpan open;
  Mood mood = Mood::Calm;
  std::optional<std::string> note;
  rt::Decimal price;
  rt::Guid key;
  bool operator==(const Zoo&) const = default;
};

class Box2 : public rt::Object {
  RT_OBJECT(Box2)
  int GetWidth() const { return _width; }
  void SetWidth(int value) { _width = value; }
  const std::string& GetLabel() const { return _label; }
  void SetLabel(const std::string& value) { _label = value; }
  int GetArea() const { return _width * 2; }
  int count = 3;
  int Height = 1;
  int LOUD = 0;
  std::string secret = "s";
  rt::Ref<Box2> inner;

 private:
  int _width = 5;
  std::string _label;
};

struct Failing {
  RT_RECORD(Failing)
  int GetValue() const { throw rt::InvalidOperationException("no value"); }
  void SetValue(int) {}
};

struct IntKeys {
  RT_RECORD(IntKeys)
  rt::OrderedMap<int, int> ages;
};

class Badge : public rt::Object {
  RT_OBJECT(Badge)
  std::string metal;
};
struct Medals {
  RT_RECORD(Medals)
  rt::Ref<Badge> first;
  std::vector<rt::Ref<Badge>> all;
  rt::Ref<Badge> GetBest() const { return best; }
  void SetBest(rt::Ref<Badge> value) { best = std::move(value); }
  rt::Ref<Badge> best;
  std::vector<rt::Ref<KSJsonObject>> notes;
  rt::Version version;
};

RT_CLASS(Pet, RT_FIELD(name), RT_FIELD(born), RT_FIELD(home), RT_FIELD(path));
RT_CLASS(Zoo, RT_FIELD(id), RT_FIELD(scale), RT_FIELD(pets), RT_FIELD(grid), RT_FIELD(byName), RT_FIELD(open),
         RT_FIELD(mood), RT_FIELD(note), RT_FIELD(price), RT_FIELD(key));
RT_CLASS(Box2, RT_PROPERTY(Width), RT_PROPERTY(Label), RT_GETTER(Area), RT_FIELD(count), RT_FIELD(Height),
         RT_FIELD(LOUD).With(Kestrum::Brio::KSJsonIgnoreCase), RT_FIELD(secret).With(Kestrum::Brio::KSJsonIgnore),
         RT_FIELD(inner));
RT_CLASS(Badge, RT_FIELD(metal));
RT_CLASS(Medals, RT_FIELD(first), RT_FIELD(all), RT_PROPERTY(Best), RT_FIELD(notes), RT_FIELD(version));
RT_CLASS(Failing, RT_PROPERTY(Value));
RT_CLASS(IntKeys, RT_FIELD(ages));

// What the text becomes, or the message of the error that it raises.
static std::string Read(std::string_view text) {
  try {
    rt::Ref<KSJsonObject> value = KSJson::Deserialize(text);
    return value ? value->ToString() : "none";
  } catch (const KSJsonDeserializeException& error) {
    return "!" + error.GetMessage();
  }
}

TEST(KSJsonParser, ReadsLenientlyAndFailsWithFixedTexts) {
  const std::string general = "!无法反序列化当前json字符串", token = "!无法解析token:", number = "!无法解析数字：";
  const std::pair<std::string, std::string> cases[] = {
      {R"({"a":1,"b":[true,null,"x"]})", R"({"a":1,"b":[true,null,"x"]})"},
      {"", "none"},
      {" \r\n\u3000", "none"},
      {"[1 2,,3,]", "[1,2,3]"},
      {R"({"a":1"b":2})", R"({"a":1,"b":2})"},
      {R"({"a":1,"b":0,"a":2})", R"({"a":2,"b":0})"},
      {"{} trailing words", "{}"},
      {"1e5", "100000.0"},
      {"1.5e3", "1500.0"},
      {"1.", "1.0"},
      {"-.5", "-0.5"},
      {"007", "7"},
      {"-9223372036854775808", "-9223372036854775808"},
      {"9223372036854775808", "9223372036854775808"},
      {"12ab,", number + "12ab"},
      {"1.5.2", number + "1.5.2"},
      {"-", number + "-"},
      {".5", token + "NONE"},
      {"True", token + "NONE"},
      {"nul", token + "NONE"},
      {"[1,2", general},
      {"[1,2 ", "none"},
      {R"([1,{"a":[2 )", "none"},
      {R"({"a":})", token + "CURLY_CLOSE"},
      {"[1:2]", token + "COLON"},
      {":", token + "COLON"},
      {"]", token + "SQUARED_CLOSE"},
      {",1", token + "COMMA"},
      {"\"xyz", "\"xyz\""},
      {R"("a\qb\/")", "\"ab/\""},
      {R"("\u00e9")", R"("\u00e9")"},
      {R"("\u00g9")", general},
      {R"("\u00)", general},
      {R"({"\u0061":1})", R"({"a":1})"},
      {R"({"a" 1})", "none"},
      {R"([{x},2])", token + "CURLY_CLOSE"},
      {R"({"a":{x "b":1})", R"({"a":null,"b":1})"},
      {R"({true"a":1,7b":2})", R"({"a":1,"b":2})"},
      {"[1\u00A0true\u2028]", "[1,true]"},
      {R"("\ud83d\ude00 \ude00\ud83d")", R"("\ud83d\ude00 \ude00\ud83d")"},
      {std::string("[\"a\0b\"]", 7), R"(["a\u0000b"])"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(Read(text), expected) << text;

  rt::LogCapture log;
  EXPECT_FALSE(KSJson::DeserializeSafeMode("[1,2"));
  EXPECT_TRUE(KSJson::DeserializeWithoutWrapperSafeMode("[:]").IsEmpty());
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 2);
  EXPECT_TRUE(log.Contains("KSJsonDeserializeException: 无法解析token:COLON"));
}

TEST(KSJsonParser, EndsInAResultOrAnErrorWhateverComes) {
  for (const char* bracket : {"[", "{\"a\":", "[{\"a\":"}) {
    std::string deep;
    for (int i = 0; i < 1'000'000; ++i) deep += bracket;
    EXPECT_EQ(Read(deep), "!无法反序列化当前json字符串");
  }
  std::string nested = std::string(900, '[') + std::string(900, ']');
  EXPECT_EQ(Read(nested), nested);

  // 10 MB of records, and as many different keys.
  std::string large = "[", keys = "{";
  for (int i = 0; large.size() < 10'000'000; ++i) {
    large += R"({"id":)" + std::to_string(i) + R"(,"name":"item \"x\"","at":[1.5,-2.25],"tags":["a","b"]},)";
    if (i % 4 == 0) keys += "\"k" + std::to_string(i) + "\":1,";
  }
  large.back() = ']';
  keys.back() = '}';
  EXPECT_EQ(Read(large).size(), large.size());
  EXPECT_EQ(Read(keys), keys);

  // Random bytes, and a good text with bytes changed.
  uint64_t state = 88172645463325252;
  auto random = [&] { return state ^= state << 13, state ^= state >> 7, state ^= state << 17; };
  const std::string good = R"({"a":[1,-2.5e3,"x\u00e9\n😀",null],"b":{"c":true,"c":false}} )";
  const std::string_view likely = "{}[],:\"\\ue0123456789.-truefalsn \x80\xE3\xF0";
  for (int i = 0; i < 60'000; ++i) {
    std::string text = i % 3 ? good : std::string(random() % 40, ' ');
    int changes = i % 3 ? 1 + random() % 3 : static_cast<int>(text.size());
    for (int k = 0; k < changes; ++k)
      text[random() % text.size()] = i % 2 ? likely[random() % likely.size()] : static_cast<char>(random());
    std::string result = Read(text);
    // What was read is written so that it reads back the same.
    bool isUtf8 = rt::ToUtf8(rt::ToUtf16(text)) == text;
    if (isUtf8 && result[0] != '!' && result != "none") ASSERT_EQ(Read(result), result) << text;
  }
}

TEST(KSJson, ARecordComesBackEqual) {
  Zoo zoo;
  Pet cat{"Mia \"字\"",
          rt::DateTime(2008, 3, 9, 16, 5, 7, 0, rt::DateTimeKind::Local),
          {1.5f, -2, 0.125f},
          {{1, 2}, {0.25f, 0}}};
  zoo.pets = {cat, {}};
  zoo.pets[1].born = rt::DateTime::FromUnixSeconds(0);
  zoo.grid = {{1, 2}, {}, {3}};
  zoo.byName["Mia"] = cat;
  zoo.open = rt::TimeSpan::FromSeconds(1.5);
  zoo.mood = Mood::Wild;
  zoo.price = rt::Decimal::Parse("12.50");
  zoo.key = rt::Guid::New();
  auto options = rt::New<KSJsonOptions>();
  for (auto format : {KSJsonOptions::DateTimeFormat::Unix, KSJsonOptions::DateTimeFormat::UnixMilliseconds,
                      KSJsonOptions::DateTimeFormat::Sortable}) {
    options->datetimeFormat = format;
    for (bool pretty : {false, true}) {
      options->formatJson = pretty;
      std::string text = KSJson::Serialize(zoo, options);
      EXPECT_EQ(text.find('\n') != std::string::npos, pretty);
      Zoo copy = KSJson::Deserialize<Zoo>(text, options);
      EXPECT_EQ(copy, zoo) << text;
      // The same through values that somebody has looked at.
      auto value = KSJson::Deserialize(text, options);
      value->AsDictionary()->at("pets")->AsList();
      EXPECT_EQ(value->To<Zoo>(), zoo);
      EXPECT_EQ(value->ToString(), KSJson::Deserialize(text)->ToString());
    }
  }
}

TEST(KSJsonSerializer, WritesEachKindInItsOwnForm) {
  rt::DateTime date(2008, 3, 9, 16, 5, 7, 0, rt::DateTimeKind::Utc);
  auto text = [](auto value) { return KSJson::Serialize(value); };
  EXPECT_EQ(text(rt::OrderedMap<int, int>{{1, 5}, {2, 6}}), R"({"1":5,"2":6})");
  EXPECT_EQ(text(rt::OrderedMap<Mood, Mood>{{Mood::Wild, Mood::Wild}}), R"({"Wild":2})");
  EXPECT_EQ(text(3.0f), "3.0");
  EXPECT_EQ(text(0.1f), "0.1");
  EXPECT_EQ(text(-0.0), "-0.0");
  EXPECT_EQ(text(int64_t{3}), "3");
  EXPECT_EQ(text(rt::Decimal::Parse("5")), "5.0");
  EXPECT_EQ(text("\té\"/\x7f"), R"("\t\u00e9\"/\u007f")");
  EXPECT_EQ(text(u'A'), "\"A\"");
  EXPECT_EQ(text(std::vector<int>()), "[]");
  EXPECT_EQ(text(rt::Box()), "null");
  EXPECT_EQ(text(rt::TimeSpan::FromSeconds(1.5)), "1500");
  EXPECT_EQ(text(rt::TimeSpan(5000)), "0.5");
  EXPECT_EQ(text(date), "1205078707");
  EXPECT_EQ(text(rt::Vector2{1.5f, 2}), R"({"x":1.500,"y":2.000})");
  EXPECT_EQ(text(rt::Vector3{-0.0625f, 1e20f, 0.9996f}), R"({"x":-0.063,"y":100000002004087734272.000,"z":1.000})");
  EXPECT_EQ(text(rt::Quaternion{0, 0.5f, 1, 0.1f}), R"({"x":0.0,"y":0.5,"z":1.0,"w":0.1})");
  EXPECT_EQ(text(rt::Color32{1, 2, 3, 255}), R"({"r":1,"g":2,"b":3,"a":255})");
  EXPECT_EQ(text(rt::RectInt{1, 2, 3, 4}), R"({"x":1,"y":2,"width":3,"height":4})");
  std::string bounds = text(rt::Bounds{{1, 2, 3}, {1, 1, 1}});
  EXPECT_EQ(bounds, R"({"center":{"x":1.000,"y":2.000,"z":3.000},"size":{"x":2.000,"y":2.000,"z":2.000}})");
  EXPECT_EQ(KSJson::Deserialize<rt::Bounds>(bounds), (rt::Bounds{{1, 2, 3}, {1, 1, 1}}));
  KSJson::ClearEverything();
  EXPECT_EQ(text(rt::BoundsInt{{1, 2, 3}, {4, 5, 6}}),
            R"({"position":{"x":1,"y":2,"z":3},"size":{"x":4,"y":5,"z":6}})");

  auto options = rt::New<KSJsonOptions>();
  options->disableUnicodeString = true;
  EXPECT_EQ(KSJson::Serialize("é", options), "\"é\"");
  const std::pair<KSJsonOptions::DateTimeFormat, const char*> formats[] = {
      {KSJsonOptions::DateTimeFormat::UnixMilliseconds, "1205078707000"},
      {KSJsonOptions::DateTimeFormat::RFC1123, "\"Sun, 09 Mar 2008 16:05:07 GMT\""},
      {KSJsonOptions::DateTimeFormat::Sortable, "\"2008-03-09T16:05:07\""},
      {KSJsonOptions::DateTimeFormat::Universal, "\"2008-03-09 16:05:07Z\""}};
  for (auto [format, expected] : formats) {
    options->datetimeFormat = format;
    EXPECT_EQ(KSJson::Serialize(date, options), expected);
  }
  options->customDatetimeFromatString = "yyyy.MM.dd";
  EXPECT_EQ(KSJson::Serialize(date, options), "\"2008.03.09\"");
  EXPECT_EQ(KSJson::Deserialize<rt::DateTime>("\"2008.03.09\"", options), rt::DateTime(2008, 3, 9));
}

TEST(KSJsonSerializer, WritesObjectsByValueToo) {
  auto badge = rt::New<Badge>();
  badge->metal = "gold";
  EXPECT_EQ(KSJson::Serialize(*badge), R"({"metal":"gold"})");
}

TEST(KSJson, ADateThatWasNeverSetComesBackAsSuch) {
  for (const rt::DateTime& date : {rt::DateTime(), rt::DateTime(1907, 3, 9, 16, 5, 7, 0, rt::DateTimeKind::Local)})
    EXPECT_EQ(KSJson::Deserialize<Pet>(KSJson::Serialize(Pet{.name = "Mia", .born = date})).born, date);
}

TEST(KSJsonSerializer, ChoosesMembersByMarksAndOptions) {
  auto box = rt::New<Box2>();
  EXPECT_EQ(KSJson::Serialize(box), R"({"count":3,"Height":1,"LOUD":0,"inner":null,"Width":5,"Label":""})");
  auto options = rt::New<KSJsonOptions>();
  options->dontSerializeDefaultValues = true;
  options->ignoredNames = {"Height"};
  box->SetWidth(0);
  EXPECT_EQ(KSJson::Serialize(box, options), R"({"count":3,"Width":0})");
  options->fastMode = true;
  EXPECT_EQ(KSJson::Serialize(box, options), R"({"count":3,"secret":"s","Width":0})");
  EXPECT_EQ(KSJson::Serialize(Zoo(), options), R"({"id":7,"scale":1.0,"mood":1})");

  box->inner = box;
  try {
    KSJson::Serialize(box);
    FAIL();
  } catch (const KSJsonSerializeException& error) {
    EXPECT_EQ(error.GetMessage(), "无法将当前对象序列化成json");
    EXPECT_TRUE(rt::IsError<rt::InvalidOperationException>(error.GetInner()));
  }
  box->inner = nullptr;
  EXPECT_THROW(KSJson::Serialize(Failing()), KSJsonSerializeException);
  rt::LogCapture log;
  EXPECT_EQ(KSJson::SerializeSafeMode(Failing()), std::nullopt);
  EXPECT_TRUE(log.Contains("no value"));
}

TEST(KSJsonObject, ConvertsBetweenKinds) {
  auto value = [](const char* text) { return KSJson::Deserialize(text); };
  EXPECT_EQ(value("2.5")->AsInt(), 2);
  EXPECT_EQ(value("3.5")->AsInt(), 4);
  EXPECT_EQ(value("\" 12 \"")->AsInt(), 12);
  EXPECT_EQ(value("true")->AsInt(), 1);
  EXPECT_EQ(value("null")->AsInt(), 0);
  EXPECT_THROW(value("3000000000")->AsInt(), rt::OverflowException);
  EXPECT_THROW(value("1.0e300")->AsInt(), rt::OverflowException);
  EXPECT_THROW(value("[]")->AsInt(), rt::InvalidCastException);
  EXPECT_TRUE(value("\"TRUE\"")->AsBool());
  EXPECT_TRUE(value("0.5")->AsBool());
  EXPECT_FALSE(value("null")->AsBool());
  EXPECT_THROW(value("\"yes\"")->AsBool(), rt::FormatException);
  EXPECT_EQ(value("true")->AsString(), "True");
  EXPECT_EQ(value("7")->AsString(), "7");
  EXPECT_EQ(value("1.5")->AsString(), "1.5");
  EXPECT_EQ(value("null")->AsString(), std::nullopt);
  EXPECT_EQ(value("\"1.5e1\"")->AsFloat(), 15);
  EXPECT_EQ(value("\"字\"")->To<char16_t>(), u'字');
  EXPECT_EQ(value("0.1")->To<rt::Decimal>().ToText(), "0.1");
  EXPECT_EQ(value("1500")->To<rt::TimeSpan>(), rt::TimeSpan::FromSeconds(1.5));
  EXPECT_EQ(value("\"2\"")->To<Mood>(), Mood::Wild);
  EXPECT_EQ(value("2")->To<Mood>(), Mood::Wild);
  EXPECT_EQ(value("\"Calm, Odd\"")->To<Mood>(), Mood(5));
  EXPECT_THROW(value("\"wild\"")->To(rt::TypeOf<Mood>()), rt::ArgumentException);
  EXPECT_THROW(value("null")->To(rt::TypeOf<Mood>()), rt::ArgumentException);

  auto options = rt::New<KSJsonOptions>();
  options->datetimeFormat = KSJsonOptions::DateTimeFormat::UnixMilliseconds;
  EXPECT_EQ(KSJson::Deserialize<rt::DateTime>("5999", options), rt::DateTime::FromUnixSeconds(5).ToLocal());
  options->datetimeFormat = KSJsonOptions::DateTimeFormat::Sortable;
  EXPECT_EQ(KSJson::Deserialize<rt::DateTime>("\"2008-03-09T01:00:00Z\"", options).GetKind(), rt::DateTimeKind::Utc);
  EXPECT_EQ(KSJson::Deserialize<rt::DateTime>("\"soon\"", options), rt::DateTime());
  EXPECT_EQ(TimeUtil::ToTimeStamp(rt::DateTime::UnixEpoch() - rt::TimeSpan(0, 0, 1)), 4294967295u);
}

TEST(KSJsonObject, SharesItsContainersAndKeepsItsOptions) {
  auto root = KSJson::Deserialize(R"({"list":[1,"2",null],"map":{"x":1.5},"text":"t"})");
  auto members = root->AsDictionary();
  EXPECT_EQ(members, root->AsDictionary());
  EXPECT_THROW(members->at("none"), rt::KeyNotFoundException);
  auto list = members->at("list");
  EXPECT_TRUE(list->IsList());
  EXPECT_FALSE(list->IsDictionary());
  EXPECT_TRUE(root->IsList());
  EXPECT_TRUE(root->IsDictionary());
  EXPECT_FALSE(members->at("text")->IsList());
  EXPECT_TRUE(list->AsList()->at(2)->GetRaw().IsEmpty());
  EXPECT_EQ(list->AsList<int>(), (std::vector<int>{1, 2, 0}));
  EXPECT_EQ(root->AsList<int>(), std::nullopt);
  EXPECT_THROW(root->AsArray<int>(), rt::InvalidCastException);
  EXPECT_EQ(members->at("map")->AsDictionary<float>().at("x"), 1.5f);
  EXPECT_EQ(list->AsArray(rt::TypeOf<std::string>()).at(1), rt::Box("2"));

  // A wrapper of a wrapper, or a conversion to one, holds the same list.
  EXPECT_EQ(rt::New<KSJsonObject>(list)->AsList(), list->AsList());
  auto again = list->To<rt::Ref<KSJsonObject>>();
  EXPECT_EQ(again->AsList(), list->AsList());
  list->AsList()->push_back(rt::New<KSJsonObject>(true));
  EXPECT_EQ(root->ToString(), R"({"list":[1,"2",null,true],"map":{"x":1.5},"text":"t"})");
  EXPECT_TRUE(KSJson::Deserialize("null")->To<rt::Ref<KSJsonObject>>().IsNull());

  EXPECT_EQ(rt::ToJson(root->Unwrap()), root->ToString());
  EXPECT_EQ(root->To(rt::TypeOf<rt::Box>()), root->Unwrap());
  EXPECT_EQ(KSJson::DeserializeWithoutWrapper(root->ToString()), root->Unwrap());
  // A caller's own containers, with wrappers in them.
  auto own = rt::New<KSJsonObject>(rt::OrderedMap<int, rt::Box>{{1, rt::Box(list)}, {2, rt::Box("x")}});
  EXPECT_TRUE(own->IsDictionary());
  EXPECT_FALSE(own->AsDictionary());
  EXPECT_EQ(rt::ToJson(own->Unwrap()), R"({"1":[1,"2",null,true],"2":"x"})");

  auto options = rt::New<KSJsonOptions>();
  options->datetimeFormat = KSJsonOptions::DateTimeFormat::UnixMilliseconds;
  root->SetOptions(options);
  EXPECT_EQ(members->at("list")->AsList()->at(0)->GetOptions(), options);
  EXPECT_EQ(members->at("map")->AsDictionary()->at("x")->GetOptions(), options);
}

TEST(KSJsonObject, FillsRecordsByTheirMembers) {
  auto box = KSJson::Deserialize<rt::Ref<Box2>>(
      R"({"width":9,"Label":"L","label":"l","height":7,"loud":4,"Loud":5,"secret":"x","Area":1,"inner":{"count":8}})");
  EXPECT_EQ(box->GetWidth(), 9);
  EXPECT_EQ(box->GetLabel(), "L");
  EXPECT_EQ(box->Height, 1);
  EXPECT_EQ(box->LOUD, 4);
  EXPECT_EQ(box->secret, "s");
  EXPECT_EQ(box->inner->count, 8);
  EXPECT_EQ(box->inner->GetWidth(), 5);

  auto options = rt::New<KSJsonOptions>();
  options->fastMode = true;
  box = KSJson::Deserialize<rt::Ref<Box2>>(R"({"width":9,"loud":4,"secret":"x"})", options);
  EXPECT_EQ(box->GetWidth(), 5);
  EXPECT_EQ(box->LOUD, 0);
  EXPECT_EQ(box->secret, "x");
  options->forceSetDefaultValue = true;
  options->ignoredNames = {"Height"};
  box = KSJson::Deserialize<rt::Ref<Box2>>("{}", options);
  EXPECT_EQ(box->count, 0);
  EXPECT_EQ(box->Height, 1);
  EXPECT_EQ(box->GetWidth(), 0);
  EXPECT_EQ(box->secret, "");
  KSJsonSerializer::CheckRemoveCachedTypes([](const rt::Type&) { return true; });

  rt::LogCapture log;
  // A list with a bad item stays empty, the rest is read; any other failure costs the whole record.
  Zoo zoo = KSJson::Deserialize<Zoo>(R"({"id":1,"grid":[[1],["x"]],"pets":5,"mood":2})");
  EXPECT_EQ(zoo.id, 1);
  EXPECT_EQ(zoo.grid, (std::vector<std::vector<int>>{{1}, {}}));
  EXPECT_EQ(zoo.mood, Mood::Wild);
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1);
  EXPECT_EQ(KSJson::Deserialize<Zoo>(R"({"id":1,"scale":"x"})").id, 7);
  EXPECT_THROW(KSJson::Deserialize(R"({"ages":{"1":2}})")->To(IntKeys::StaticType()), rt::InvalidCastException);
}

// Reads and writes points as texts, pets as a type of their own, and boxes by their base alone.
class Handlers : public rt::Object,
                 public IKSJsonValueConverter,
                 public IKSJsonDeserializeHandler,
                 public IKSJsonSerializerHandler {
 public:
  RT_LOCAL_OBJECT(Handlers, IKSJsonValueConverter, IKSJsonDeserializeHandler, IKSJsonSerializerHandler)
  bool Convertable(const rt::Type& type) override { return &type == &rt::Vector2::StaticType(); }
  rt::Box Convert(const rt::Type&, const rt::Box& value) override {
    return rt::Vector2{rt::Parse<float>(value.ToString()), 0};
  }
  bool CanHandle(const rt::Type& type) override {
    return &type == &Pet::StaticType() || &type == &rt::TypeOf<std::vector<rt::Box>>();
  }
  const rt::Type& GetDeserializeType(const rt::Type& type) override { return type; }
  std::vector<const rt::Type*> ExtractGenericArgument(const rt::Type&, KSJsonConversionContext&) override {
    return {&rt::TypeOf<int>()};
  }
  rt::Box Instantiate(const rt::Type&) override { return Pet{"made", {}, {}, {}}; }
  bool CanHandle(const rt::Box& value) override { return value.Is<Box2>(); }
  const rt::Type& GetSerializeType(const rt::Box&) override { return Handlers::StaticType(); }
};

TEST(KSJson, AsksRegisteredHandlers) {
  auto handlers = rt::New<Handlers>();
  KSJsonParser::ValueConverters.push_back(handlers);
  KSJsonParser::DeserializeHandlers.push_back(handlers);
  KSJsonSerializer::SerializeHandlers.push_back(handlers);
  Pet pet = KSJson::Deserialize<Pet>(R"({"path":["1.5"]})");
  EXPECT_EQ(pet.name, "made");
  EXPECT_EQ(pet.path, (std::vector<rt::Vector2>{{1.5f, 0}}));
  EXPECT_EQ(KSJson::Deserialize<std::vector<rt::Box>>("[2.5]").at(0), rt::Box(2));
  EXPECT_THROW(KSJson::Serialize(rt::New<Box2>()), KSJsonSerializeException);
  EXPECT_EQ(KSJson::Serialize(rt::Vector2Int{1, 2}), R"({"x":1,"y":2})");
  KSJsonParser::ValueConverters.clear();
  KSJsonParser::DeserializeHandlers.clear();
  KSJsonSerializer::SerializeHandlers.clear();
}

class BadgeConverter : public rt::Object, public IKSJsonValueConverter {
  RT_LOCAL_OBJECT(BadgeConverter, IKSJsonValueConverter)
  bool Convertable(const rt::Type& type) override { return &type == &Badge::StaticType(); }
  rt::Box Convert(const rt::Type&, const rt::Box& value) override {
    auto badge = rt::New<Badge>();
    badge->metal = value.ToString();
    return badge;
  }
};

TEST(KSJson, AsksConvertersForClassesToo) {
  KSJsonParser::ValueConverters.push_back(rt::New<BadgeConverter>());
  auto gold = KSJson::Deserialize("[\"gold\"]")->AsList()->at(0);
  auto medals = KSJson::Deserialize<Medals>(R"({"first":"gold","all":["gold"],"Best":"gold"})");
  for (const rt::Ref<Badge>& badge : {rt::Cast<Badge>(gold->To(Badge::StaticType()).GetObject()),
                                      gold->To<rt::Ref<Badge>>(), medals.first, medals.all.at(0), medals.best})
    EXPECT_TRUE(badge && badge->metal == "gold");
  KSJsonParser::ValueConverters.clear();
}

TEST(KSJson, ReadsRecordsWithoutWritableMembers) {
  EXPECT_EQ(KSJson::Deserialize<rt::Version>("{}"), rt::Version());
  EXPECT_EQ(KSJson::Deserialize<Medals>(KSJson::Serialize(Medals())).version, rt::Version());
}

TEST(KSJson, NewWrappersShareListsThatNobodyHasLookedInto) {
  auto list = KSJson::Deserialize("[1]");
  auto shared = list->To<rt::Ref<KSJsonObject>>()->AsList();
  EXPECT_EQ(shared, list->AsList());
  auto record = KSJson::Deserialize(R"({"all":[],"notes":[1,[2],{"a":3}]})");
  const Medals medals = record->To<Medals>();
  auto notes = record->AsDictionary()->at("notes")->AsList();
  EXPECT_EQ(medals.notes.at(1)->AsList(), notes->at(1)->AsList());
  EXPECT_EQ(medals.notes.at(2)->AsDictionary(), notes->at(2)->AsDictionary());
}

TEST(KSJsonFormatter, LaysTextsOut) {
  auto options = rt::New<KSJsonOptions>();
  options->formatJson = true;
  options->formatJsonIndentSize = 2;
  auto format = [&](const char* text) { return KSJson::Serialize(KSJson::Deserialize(text), options); };
  EXPECT_EQ(format("{}"), "{\n  \n}");
  EXPECT_EQ(format("[]"), "[\n  \n]");
  EXPECT_EQ(format(R"({"a":[1,"x  {y\"}"],"b":[{"c":1},{"d":{}}]})"),
            "{\n  \"a\": [\n    1,\n    \"x  {y\\\"}\"\n  ],\n  \"b\": [{\n    \"c\": 1\n  }, {\n    \"d\": {\n      "
            "\n    }\n  }]\n}");
  // An apostrophe opens a quote of its own: what follows is copied until the quotes balance again.
  EXPECT_EQ(format(R"({"a":"it's","b":"don't","c":1})"), "{\n  \"a\": \"it's\",\"b\":\"don't\",\n  \"c\": 1\n}");
  options->formatJsonIndentSize = 0;
  EXPECT_EQ(format(R"({"a":1})"), R"({"a":1})");
}

}  // namespace ksjson_test
