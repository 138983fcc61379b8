/*
 * Pins down how configurations are read, layered, changed and converted, using real configuration
 * objects built from short texts or single values. The conversion tests put one value under the
 * key "k" through Holding and read it back as some type, which leads through the converters. The
 * others load property texts, look at them through composites and subsets, or add a converter of
 * their own.
 */
#include <gtest/gtest.h>

#include "engine/math/Color.h"
#include "engine/math/Shapes.h"
#include "services-2d/configuration/Configurations.h"
#include "tests/support/LogCapture.h"

namespace Kestrum::Modules::Configurations {
namespace {

using Strings = std::vector<std::string>;

// The value is stored as the box it came in, so a test can start from a number or a list as well
// as from a text.
rt::Ref<MemoryConfiguration> Holding(const rt::Box& value) {
  auto configuration = rt::New<MemoryConfiguration>();
  configuration->SetProperty("k", value);
  return configuration;
}

TEST(Configuration, ACompositeOfTwoTextsAnswersThroughASubset) {
  // The text mixes the line ends \r\n, \r and \n with both kinds of remark. Only the first "=" of
  // a line divides it, so the url is "a=b {0}", and "apple" must not count as a key below "app".
  auto common = rt::New<PropertiesConfiguration>("# all\r\napp.log.level = 1\rapp.url=a=b {0}\n\n // x\napple=1");
  auto android = rt::New<PropertiesConfiguration>("app.log.level=3");
  // One of the four entries is null and one is a repeat, and the composite then counts 3.
  auto composite =
      rt::New<CompositeConfiguration>(std::vector<rt::Ref<IConfiguration>>{common, nullptr, android, common});
  auto app = composite->Subset("app");
  EXPECT_EQ(composite->getNumberOfConfigurations(), 3);
  // Both texts have this key. The 3 of android wins over the 1 of common, even though common is
  // listed once more after it.
  EXPECT_EQ(app->Subset("log")->GetInt("level"), 3);
  EXPECT_EQ(app->GetInt("none", 7), 7);
  EXPECT_EQ(app->GetFormattedString("url", {5}), "a=b 5");
  EXPECT_EQ(app->GetKeys()->ToList(), (Strings{"log.level", "url"}));

  // The number is written through the subset and comes back as the text "4". The key now exists,
  // so adding it again must throw.
  app->SetProperty("log.level", 4);
  EXPECT_EQ(app->GetString("log.level"), "4");
  EXPECT_THROW(app->AddProperty("log.level", 5), AlreadyExistsException);
  app->RemoveProperty("log.level");
  composite->RemoveConfiguration(android);
  // With the written value and android gone, the 1 of common shows again, so neither step has
  // touched common.
  EXPECT_EQ(app->GetInt("log.level"), 1);
  composite->Clear();
  EXPECT_TRUE(app->IsEmpty());

  common->Subset("app")->Clear();
  // Clearing the composite has left common its content, and clearing the subset has taken only the
  // keys below "app": apple is still there.
  EXPECT_EQ(common->ToString(), "PropertiesConfiguration{ \r\n  apple = 1\r\n}");
  EXPECT_THROW(common->Subset(""), rt::ArgumentException);
}

TEST(Configuration, ABadLineIsNamedAndTheLinesBeforeItStay) {
  // The messages quote the line trimmed at its ends, so "b= " is reported as "b=". In the last
  // case "a =2" repeats the key of the first line once the space before "=" is gone.
  for (auto [line, start] : {std::pair("b= ", "This line is not formatted correctly.line:b="),
                             {"=b", "This line is not formatted correctly.line:=b"},
                             {"b", "This line is not formatted correctly.line:b"},
                             {"a =2", "This key already exists.line:a =2"}}) {
    auto properties = rt::New<PropertiesConfiguration>("");
    try {
      properties->Load(std::string("a=1\n") + line + "\nc=1");
      // Reached only when Load has not thrown, which is the failure here.
      ADD_FAILURE() << line;
    } catch (const rt::Exception& error) {
      EXPECT_EQ(error.GetMessage(), start);
    }
    // The line c=1 after the bad one must not be read, while a=1 before it is kept.
    EXPECT_EQ(properties->GetKeys()->ToList(), Strings{"a"});
  }
}

TEST(Configuration, ValuesConvertOrFailWithAWarning) {
  // Each value, with what it becomes as the type of that.
  const std::pair<rt::Box, rt::Box> good[] = {{" Yes ", true},
                                              {"NO", false},
                                              {2, true},
                                              {" 12", int16_t(12)},
                                              {2.5, 2},
                                              {"1.5", 1.5f},
                                              {"x", u'x'},
                                              {"2024-05-01", rt::DateTime(2024, 5, 1)},
                                              {"1.2.3", rt::Version(1, 2, 3)},
                                              {"#f00", rt::Color{1, 0, 0, 1}},
                                              {" (1, 2.5) ", rt::Vector2{1, 2.5f}},
                                              {"0,0,,100,50", rt::Rect{0, 0, 100, 50}}};
  // The wanted value also supplies the type to ask for, so 1.5f asks for a float and int16_t(12)
  // for a 16-bit number.
  for (const auto& [value, wanted] : good)
    EXPECT_TRUE(Holding(value)->GetProperty("k", *wanted.GetType(), {}) == wanted) << value.ToString();

  // The second of each pair supplies the type and also the default, which must not be returned in
  // place of the error. "40000" is beyond the 32767 of an int16_t, the number 1 is no text to read
  // a colour from, and "1,2" has two numbers where a Vector3 needs three.
  const std::pair<rt::Box, rt::Box> bad[] = {{"1", true},           {"x", 0},         {"1.5", 0},
                                             {"40000", int16_t()},  {1, rt::Color()}, {"1", rt::Version()},
                                             {"1,2", rt::Vector3()}};
  for (const auto& [value, sample] : bad) {
    // A new capture for each value keeps an earlier warning from satisfying a later check.
    rt::LogCapture log;
    EXPECT_THROW(Holding(value)->GetProperty("k", *sample.GetType(), sample), rt::FormatException) << value.ToString();
    EXPECT_TRUE(log.Contains("This value \"" + value.ToString() + "\" cannot be converted to type"));
  }
  // A type that no converter supports gives another exception than a value that does not fit.
  EXPECT_THROW(Holding("1")->GetObject<rt::RectInt>("k"), rt::NotSupportedException);
}

TEST(Configuration, ArraysAreReadFromTextsAndLists) {
  rt::LogCapture log;
  // The gap in "1,,3" keeps its place: it reads as 0 in the typed array and as an empty box in the
  // untyped one.
  EXPECT_EQ(Holding("1,,3")->GetArray<int>("k"), (std::vector{1, 0, 3}));
  EXPECT_TRUE(Holding("1,,3")->GetArray("k", rt::TypeOf<int>())[1].IsEmpty());
  EXPECT_EQ(Holding(Strings{"4", "x"})->GetCocosArray<int>("k"), (std::vector{4, 0}));
  EXPECT_EQ(Holding("")->GetArray<int>("k", {9}), std::vector{9});
  // The brackets and the three styles of quotation marks are stripped, and here the gap between
  // the commas is dropped.
  EXPECT_EQ(Holding(R"( {{"a", “歌”,, 'c' }})")->GetCocosArray<std::string>("k"), (Strings{"a", "歌", "c"}));
  EXPECT_EQ(Holding(R"({1, "2", "x"})")->GetCocosArray<int>("k"), std::vector{2});
  EXPECT_THROW(Holding(5)->GetArray<int>("k"), rt::FormatException);
  EXPECT_THROW(Holding("1")->GetArray<rt::RectInt>("k"), rt::NotSupportedException);
}

TEST(Configuration, AnAddedConverterIsAskedFirst) {
  // Gives the length of the text instead of its number, so "100" read as an int tells which
  // converter was asked: 3 from this one, 100 from the default.
  class Length : public rt::Object, public ITypeConverter {
    RT_LOCAL_OBJECT(Length, ITypeConverter)
    bool Support(const rt::Type& type) override { return &type == &rt::TypeOf<int>(); }
    rt::Box Convert(const rt::Type&, const rt::Box& value) override { return int(value.ToString().size()); }
  };
  auto configuration = Holding("100");
  configuration->AddTypeConverter(rt::New<Length>());
  EXPECT_EQ(configuration->GetInt("k"), 3);
  // Length does not support this type, so the default converter still answers.
  EXPECT_EQ(configuration->GetLong("k"), 100);
}

}  // namespace
}  // namespace Kestrum::Modules::Configurations
