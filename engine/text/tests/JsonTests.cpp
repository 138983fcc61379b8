/*
 * Checks JSON in both directions: described records and objects to text and back, parsed documents
 * walked by key and index, and the low-level writer. The records at the top are registered with
 * RT_CLASS, and ToJson, FromJson and FillFromJson work from those descriptions. Reading is strict
 * about the syntax of a text but lenient about its contents, and the tests keep these two apart.
 */
#include "engine/core/Describe.h"
#include "engine/core/Enum.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/math/Vector.h"
#include "engine/text/Json.h"
#include "engine/text/JsonWriter.h"

namespace json_test {

// With Flat at 5, the number and the name differ: a field is written as 5, a map key as "Flat",
// and reading a field accepts the name too.
enum class Shape { Round, Flat = 5 };
RT_ENUM(Shape, Round, Flat)

struct Tile {
  RT_RECORD(Tile)
  std::string name = "tile";
  rt::Vector2 at;
  bool operator==(const Tile&) const = default;
};

struct Base {
  RT_RECORD(Base)
  int first = 1;
};

// Has a field for each kind of value that needs its own handling. The defaults are chosen to be
// awkward: UINT64_MAX does not fit a double, and 0.1f must come out as 0.1 and not with the digits
// of its double.
struct Board : Base {
  RT_RECORD(Board)
  uint64_t id = UINT64_MAX;
  float scale = 0.1f;
  double speed = 1e-9;
  bool open = true;
  Shape shape = Shape::Flat;
  char16_t letter = u'é';
  std::vector<Tile> tiles;
  std::array<int, 2> size{3, 4};
  std::optional<int> best;
  rt::OrderedMap<Shape, int> counts;
  rt::OrderedMap<int16_t, std::string> names;
  rt::Box extra;
  // Registered as Hidden, so it is neither written nor read.
  int secret = 7;
};

// Can point to its own kind, which allows chains and also rings.
class Node : public rt::Object {
  RT_OBJECT(Node)
  int value = 0;
  rt::Ref<Node> next;
};

RT_CLASS(Tile, RT_FIELD(name), RT_FIELD(at));
RT_CLASS(Base, RT_FIELD(first));
// The order of the fields here is the order in the text, with those of the base first.
RT_CLASS(Board, RT_BASES(Base), RT_FIELD(id), RT_FIELD(scale), RT_FIELD(speed), RT_FIELD(open), RT_FIELD(shape),
         RT_FIELD(letter), RT_FIELD(tiles), RT_FIELD(size), RT_FIELD(best), RT_FIELD(counts), RT_FIELD(names),
         RT_FIELD(extra), RT_FIELD(secret).Hidden());
RT_CLASS(Node, RT_FIELD(value), RT_FIELD(next));

using namespace rt;

TEST(Json, RecordsComeBackAsTheyWere) {
  Board board;
  // The second tile is left empty to show that defaults are written as well.
  board.tiles = {{"a \"b\"\n😀", {1.5f, -2}}, {}};
  board.counts[Shape::Flat] = 2;
  board.names[-4] = "minus";
  board.extra = std::vector<Box>{1.5, "x", Box()};
  std::string text = ToJson(board);
  EXPECT_EQ(text,
            R"({"first":1,"id":18446744073709551615,"scale":0.1,"speed":1.0e-9,"open":true,"shape":5,"letter":"é",)"
            R"("tiles":[{"name":"a \"b\"\n😀","at":{"x":1.5,"y":-2.0}},{"name":"tile","at":{"x":0.0,"y":0.0}}],)"
            R"("size":[3,4],"best":null,"counts":{"Flat":2},"names":{"-4":"minus"},"extra":[1.5,"x",null]})");
  Board copy = FromJson<Board>(text);
  // Board has no equality of its own, so writing the copy again stands in for comparing the
  // fields.
  EXPECT_EQ(ToJson(copy), text);
  EXPECT_EQ(copy.tiles, board.tiles);
  EXPECT_EQ(ToJson(FromJson<Board>(ToJson(board, true))), text);
  EXPECT_EQ(ToJson(Tile{"x", {}}, true),
            "{\n    \"name\": \"x\",\n    \"at\": {\n        \"x\": 0.0,\n        \"y\": 0.0\n    }\n}");
  EXPECT_EQ(ToJson(std::vector<int>(), true), "[]");

  Ref<Node> node = New<Node>();
  node->next = New<Node>();
  node->next->value = 5;
  EXPECT_EQ(FromJson<Ref<Node>>(ToJson(node))->next->value, 5);
  // Closes a ring of two nodes; the writer has to notice it, as following the links would have no
  // end.
  node->next->next = node;
  EXPECT_THROW(ToJson(node), InvalidOperationException);
  // Opens the ring again, so that the nodes no longer hold references to each other.
  node->next->next = nullptr;
}

TEST(Json, ObjectsAreWrittenAsTheyAreRead) {
  auto node = New<Node>();
  // Fills an object that already exists, and creates the one that next refers to.
  FillFromJson(R"({"value":3,"next":{"value":4}})", *node);
  EXPECT_EQ(ToJson(*node), R"({"value":3,"next":{"value":4,"next":null}})");
}

TEST(Json, ReadingForgivesWhatTheRecordDoesNotExpect) {
  // A value of the wrong kind, such as "x" for id or null for scale, leaves the default. Too many
  // elements are dropped, 99999999999 is clamped to INT_MAX, 3.9 is cut to 3, and of two equal
  // keys the last one counts. A tile without a name keeps "tile", and a vector without x keeps 0.
  Board board =
      FromJson<Board>(R"( {"unknown":{"a":[1]}, "secret":1, "id":"x", "scale":null, "size":[9,9,9], "shape":"Round",
    "first":99999999999, "open":false, "open":true, "tiles":[{"at":{"y":3}}], "letter":"ab", "best":3.9} )");
  EXPECT_EQ(board.secret, 7);
  EXPECT_EQ(board.id, UINT64_MAX);
  EXPECT_EQ(board.scale, 0.1f);
  EXPECT_EQ(board.size, (std::array{9, 9}));
  EXPECT_EQ(board.shape, Shape::Round);
  EXPECT_EQ(board.first, INT_MAX);
  EXPECT_TRUE(board.open);
  EXPECT_EQ(board.tiles, (std::vector<Tile>{{"tile", {0, 3}}}));
  EXPECT_EQ(board.best, 3);
}

TEST(Json, TellsWhereATextIsWrong) {
  for (const char* text : {"", "  ", "{", "[1,]", "[1 2]", "{\"a\" 1}", "{\"a\":1,}", "{a:1}", "\"abc", "\"\\x\"",
                           "\"\\u12g4\"", "tru", "nulls", "-", ".5x", "[1]]", "\\", "[\"a\\"})
    EXPECT_THROW(JsonDocument::Parse(text), FormatException) << text;
  try {
    JsonDocument::Parse("{\n  \"a\": 1\n  \"b\": 2\n}");
    FAIL();
  } catch (const FormatException& error) {
    EXPECT_EQ(error.GetMessage(), "no valid JSON: \",\" or \"}\" is missing at line 3, column 3");
  }
  // A reader that called itself for each bracket without a limit would run out of stack here; this
  // must be an ordinary exception.
  EXPECT_THROW(JsonDocument::Parse(std::string(1'000'000, '[')), FormatException);
}

TEST(Json, DocumentsAreWalkedByKeyAndOrder) {
  auto document =
      JsonDocument::Parse(R"({"a":[1,[2,3],{"x":4}],"b":-1.5e3,"b":true,"t":"\ud83d\ude00 \ud83d","n":[]})");
  const JsonValue& root = document->GetRoot();
  // Four and not five, as the repeated "b" counts once.
  EXPECT_EQ(root.GetSize(), 4);
  std::string kinds;
  for (const JsonValue& item : root["a"].Items()) kinds += std::to_string(static_cast<int>(item.GetKind()));
  // One digit for each item: 4 for the number, 8 for the array, 9 for the object. Renumbering the
  // kinds breaks this.
  EXPECT_EQ(kinds, "489");
  EXPECT_TRUE(root["b"].AsBool());
  EXPECT_EQ(root["t"].AsText(), "😀 " + SliceUnits("😀", 0, 1));
  // Looking up a key in something that is no object gives a null value that can be asked again, so
  // a chain needs no checks between.
  EXPECT_TRUE(root["n"]["none"]["at all"].IsNull());
  EXPECT_EQ(root["n"].AsInteger(9), 9);
}

TEST(Json, ARepeatedKeyKeepsItsPlaceAndTheLastValue) {
  // The rule has to hold for objects of few keys and of many, whichever way keys are looked up.
  for (int count : {1, 3, 40}) {
    std::string between;
    for (int i = 0; i < count; ++i) between += ",\"k" + std::to_string(i) + "\":" + std::to_string(i);
    std::string text = "{\"a\":[1,2]" + between + ",\"a\":0,\"z\":1,\"a\":{\"x\":3},\"z\":[]}";
    // "a" stays in front but has its third value; nothing of [1,2] or 0 may remain.
    std::string expected = "{\"a\":{\"x\":3}" + between + ",\"z\":[]}";
    auto document = JsonDocument::Parse(text);
    EXPECT_EQ(ToJson(ToBox(document->GetRoot())), expected);
    EXPECT_EQ(document->GetRoot().GetSize(), count + 2);
  }
}

TEST(JsonWriter, WritesTheShortestRealThatReadsBack) {
  // Each text has a decimal point, so a real stays recognisable as one. Digits are written out up
  // to 1e16, and from 1e17 on there is an exponent. JSON has no infinity, so 1.0e999 is written,
  // which overflows to infinity again when read.
  const std::pair<double, const char*> cases[] = {{0, "0.0"},
                                                  {-0.0, "-0.0"},
                                                  {3, "3.0"},
                                                  {0.25, "0.25"},
                                                  {100000, "100000.0"},
                                                  {1e16, "10000000000000000.0"},
                                                  {1e17, "1.0e17"},
                                                  {1.25e-7, "1.25e-7"},
                                                  {0.00001, "0.00001"},
                                                  {123456.789, "123456.789"},
                                                  {INFINITY, "1.0e999"},
                                                  {0.1 + 0.2, "0.30000000000000004"}};
  for (auto [value, expected] : cases) {
    JsonWriter out;
    out.Real(value);
    EXPECT_EQ(out.GetText(), expected);
    EXPECT_EQ(JsonDocument::Parse(out.GetText())->GetRoot().AsReal(), value);
  }
  uint64_t state = 88172645463325252;
  for (int i = 0; i < 20000; ++i) {
    state ^= state << 13, state ^= state >> 7, state ^= state << 17;
    // Any bits, and numbers of a few places.
    double value = i % 2 ? std::bit_cast<double>(state) : static_cast<double>(state % 100'000'000) / 10000;
    float small =
        i % 2 ? std::bit_cast<float>(static_cast<uint32_t>(state)) : static_cast<float>(state % 100'000) / 100;
    if (!std::isfinite(value) || !std::isfinite(small)) continue;
    JsonWriter out;
    out.Real(value);
    ASSERT_EQ(JsonDocument::Parse(out.GetText())->GetRoot().AsReal(), value) << out.GetText();
    // Empties the writer for reuse, so the text checked below is the float's alone.
    out.CutTo(0);
    out.Real(small);
    // The short text of a float is read as a double first; narrowing that must still lead to the
    // same float.
    ASSERT_EQ(static_cast<float>(JsonDocument::Parse(out.GetText())->GetRoot().AsReal()), small) << out.GetText();
    ASSERT_LE(out.GetText().size(), 22);
  }
}

TEST(JsonWriter, EscapesAtAnyPlaceOfALongText) {
  // The lengths lie on both sides of 8 and beyond 16, to catch a scan that takes several bytes at
  // a time and slips at the seams.
  for (size_t length : {0, 1, 7, 8, 9, 17}) {
    for (const char* special : {"\"", "\\", "\x01", "\x1f", "\x7f", "é", "😀", "\n"}) {
      // '~' is 0x7E, the last character before 0x7F, so a limit that is off by one would escape
      // it.
      std::string text = std::string(length, 'a') + special + std::string(9, '~') + special;
      for (bool all : {false, true}) {
        JsonWriter out;
        out.Text(text, all);
        EXPECT_EQ(JsonDocument::Parse(out.GetText())->GetRoot().AsText(), text);
        // Bytes of 0x80 and above are negative where char is signed. They and 0x7F may appear raw
        // only if not everything is to be escaped.
        EXPECT_EQ(std::ranges::any_of(out.GetText(), [](char c) { return c < 0 || c == 0x7F; }),
                  !all && (*special < 0 || *special == 0x7F));
      }
    }
  }
}

}  // namespace json_test
