/*
 * Checks the wrappers that give dictionaries and arrays a form the JSON engine can write and read.
 * Content goes in through the From functions, through text or as an untyped box, and must come out
 * equal.
 */
#include "engine/text/Json.h"
#include "foundation/plainkit/JsonWrappers.h"
#include "foundation/plainkit/LogHandler.h"
#include "foundation/plainkit/ReadOnlyList.h"

namespace plainkit_test {
using namespace Plainkit;

using Levels = DictWrapper<std::string, LogLevel>;

TEST(JsonWrappers, KeepTheOrderAndRefuseRepeatedKeys) {
  rt::OrderedMap<std::string, LogLevel> levels = {{"b", LogLevel::Error}, {"a", LogLevel::Info}};
  auto wrapper = Levels::FromDictionary(levels);
  EXPECT_EQ(wrapper->entries[0].key, "b");
  EXPECT_EQ(wrapper->ToDictionary(), levels);
  // "a" is in the entries already; the list accepts the repetition, and only the conversion to a
  // dictionary refuses it.
  wrapper->entries.push_back({"a", LogLevel::Debug});
  EXPECT_THROW(wrapper->ToDictionary(), rt::ArgumentException);
}

TEST(JsonWrappers, AreWrittenAndReadByTheEngine) {
  auto wrapper = Levels::FromDictionary({{"b", LogLevel::Error}, {"a", LogLevel::Info}});
  // Levels are written as their numbers, here 3 for Error and 1 for Info, and the entries keep
  // their order.
  std::string text = R"({"entries":[{"key":"b","value":3},{"key":"a","value":1}]})";
  EXPECT_EQ(rt::ToJson(wrapper), text);
  auto read = rt::FromJson<rt::Ref<Levels>>(text);
  EXPECT_EQ(read->ToDictionary(), wrapper->ToDictionary());
  EXPECT_EQ(rt::ToJson(ArrayWrapper<int>::FromArray({1, 2})), R"({"values":[1,2]})");
  std::vector<int> items = {3, 4};
  EXPECT_EQ(rt::ToJson(ArrayWrapper<int>::FromList(ReadOnlyList(items))), R"({"values":[3,4]})");
}

TEST(JsonWrappers, GiveTheirContentWithoutTheirTypes) {
  rt::Ref<IRawWrapper> raw = ArrayWrapper<int>::FromArray({1, 2});
  EXPECT_EQ(raw->GetRaw(), rt::Box(std::vector<int>{1, 2}));
  EXPECT_THROW(raw->SetRaw(std::vector<float>{1}), rt::InvalidCastException);
  // The refused SetRaw has left the old content untouched.
  EXPECT_EQ(raw->GetRaw(), rt::Box(std::vector<int>{1, 2}));
  // A null box is no error: it leaves an empty list.
  raw->SetRaw(nullptr);
  EXPECT_EQ(rt::Cast<ArrayWrapper<int>>(raw)->ToList().size(), 0u);
}

}  // namespace plainkit_test
