/*
 * Pins the serializer's binary form to exact bytes and checks how it treats data that is older,
 * newer, cut short or damaged. Expected bytes are given as hex text, which Bytes turns into a
 * vector, while Write and Read pass values through StowbinSerializer. ExpectForm tests one value
 * in both directions and IsRefused tests that a call fails with a given reason. The tests that
 * read into existing objects look at which objects are kept and which are replaced.
 */
#include <random>

#include "engine/math/Quaternion.h"
#include "saving/stowbin-hybrid/tests/Records.h"
#include "tests/support/Allocations.h"

namespace Sample {
namespace {

using rt::New;
using rt::Ref;
using Stowbin::StowbinSerializationException;
using Stowbin::StowbinSerializer;

// The value is written as those bytes, and what they are read as is written as the same again.
template <class T>
void ExpectForm(const T& value, std::string_view hex) {
  SCOPED_TRACE(hex);
  std::vector<uint8_t> bytes = Bytes(hex);
  EXPECT_EQ(Write(value), bytes);
  T read{};
  // Two foreign bytes follow the value, so a reader that takes too much or too little returns
  // another count than bytes.size().
  std::vector<uint8_t> followed = Bytes(std::string(hex) + " AB CD");
  EXPECT_EQ(StowbinSerializer::Deserialize(followed, read), bytes.size());
  EXPECT_EQ(Write(read), bytes);
}

template <class F>
testing::AssertionResult IsRefused(F call, std::string_view reason) {
  std::string error = ErrorOf(call);
  // ErrorOf gives an empty string when nothing was thrown, so a call that succeeds fails the check
  // of the prefix.
  bool fits = error.starts_with("StowbinSerializationException") && error.find(reason) != error.npos;
  return testing::AssertionResult(fits) << "expected '" << reason << "', got '" << error << "'";
}

template <class T>
Ref<T> Named(const char* name) {
  auto property = New<T>();
  property->name = name;
  return property;
}

// Despite the mark and the numbered fields, the expected form is the plain memory layout: a bool,
// three bytes of padding and an int, with no member count in front.
struct MarkedButRaw {
  bool unique;
  int hash;
  RT_TEMPLATE_RECORD(MarkedButRaw, RT_MARK(Stowbin::ObjectForm), STOWBIN_FIELD(1, hash), STOWBIN_FIELD(0, unique))
};

TEST(Format, ValuesHaveTheirBytes) {
  ExpectForm(true, "01");
  ExpectForm(int16_t(-2), "FE FF");
  ExpectForm(uint64_t(1) << 63, "00*7 80");
  ExpectForm(1.0f, "00 00 80 3F");
  ExpectForm(ChildKind::Preset, "01");
  ExpectForm(rt::Vector3(1, 0, -2), "00 00 80 3F 00*4 00 00 00 C0");
  ExpectForm(rt::Quaternion(0, 0, 0, 1), "00*12 00 00 80 3F");
  // 258 ticks are 0x0102, so 02 comes first. The kind sits in the top two bits of the last byte,
  // 0x40 for Utc and 0x80 for Local.
  ExpectForm(rt::DateTime(258, rt::DateTimeKind::Utc), "02 01 00*5 40");
  ExpectForm(rt::DateTime(1, rt::DateTimeKind::Local), "01 00*6 80");
  ParentData parent;
  // Fills the padding behind kind with 0xEE. The expected form ends in three zero bytes, so
  // padding must be written as zeros and not as what memory held.
  std::memset(static_cast<void*>(&parent), 0xEE, sizeof parent);
  parent.slot = 2;
  parent.kind = ChildKind::Preset;
  ExpectForm(parent, "02 00 00 00 01 00 00 00");
  ExpectForm(MarkedButRaw{true, 3}, "01 00*3 03 00*3");
  ExpectForm(Text(), "FF*4");
  ExpectForm(Text(""), "00*4");
  // A text starts with the complement of its UTF-8 byte count, then its length in UTF-16 units: ~4
  // is -5, or FB FF FF FF, followed by 4. The bear below has 4 bytes but 2 units.
  ExpectForm(Text("size"), "FB FF FF FF 04 00 00 00 73 69 7A 65");
  ExpectForm(Text("cat"), "FC FF FF FF 03 00 00 00 63 61 74");
  ExpectForm(Text("é"), "FD FF FF FF 01 00 00 00 C3 A9");
  ExpectForm(Text("熊"), "FC FF FF FF 01 00 00 00 E7 86 8A");
  ExpectForm(Text("🐻"), "FB FF FF FF 02 00 00 00 F0 9F 90 BB");
  ExpectForm(List<int>(), "FF*4");
  ExpectForm(List<int>(std::in_place), "00*4");
  ExpectForm(std::vector{1, 2}, "02 00*3 01 00*3 02 00*3");
  ExpectForm(rt::OrderedMap<int, bool>(), "00*4");
  ExpectForm(rt::OrderedMap<uint8_t, bool>{{9, true}, {2, false}}, "02 00*3 09 01 02 00");
  ExpectForm(Ref<Numbers>(), "FF*4");
  ExpectForm(Everything::Filled()->shared, "01 00*3 FF*4");
  ExpectForm(rt::Box(7), "05 07 00*3");
  // The object form is a member count and then the members. The record form of Identity puts a
  // table of lengths between the two: 02, then 04 04, then the texts.
  ExpectForm(BagPointer{"b", true, 3}, "03 FE FF FF FF 01 00*3 62 01 03 00*3");
  ExpectForm(Identity{"", std::nullopt}, "02 04 04 00*4 FF*4");
}

TEST(Format, RecordsHaveTheirBytes) {
  // 0x15 is 21, the highest order 20 plus one. Unused orders have a zero in the length table: 12
  // bytes for the name in slot 0, then 4 for slot 10 and 4 for slot 20.
  const std::string size = "15 0C 00*9 04 00*9 04 FB FF FF FF 04 00 00 00 73 69 7A 65 FF*4 00*4";
  ExpectForm(Named<FloatProperty>("size"), size);
  ExpectForm(std::vector<Ref<IPart>>{Named<FloatProperty>("size")}, "01 00 00 00 01 " + size);
  ExpectForm(Named<TriggerProperty>("tap"), "1F 0B 00*29 04 FC FF FF FF 03 00 00 00 74 61 70 00*4");
  ExpectForm(Named<BoolProperty>("on"), "20 0A 00*9 04 00*9 04 00*9 04 04 FD FF FF FF 02 00*3 6F 6E FF*4 00*12");
  ExpectForm(Ref<SlotConf>(), "FF");
  ExpectForm(Ref<IPart>(), "FF");
  ExpectForm(New<SelfSlotIOConf>(), "00");

  auto group = New<SlotGroupConf>();
  group->slots = {New<SlotConf>()};
  group->slots->front()->index = 2;
  // Slot 0 takes 0x0F bytes: 4 for the count, then 1 + 3 + 2 + 1 + 4 for the SlotConf, which are
  // its member count, three lengths, tag 4 with an empty record, a null and the index.
  ExpectForm(group, "01 0F 01 00 00 00 03 02 01 04 04 00 FF 02 00 00 00");

  // Outside a context references take no bytes, also as the last thing in the data.
  auto planes = New<Planes>();
  planes->planes.resize(3);
  ExpectForm(planes, "02 04 00 03 00 00 00");
  EXPECT_EQ(Read<Ref<Planes>>("01 04 03 00 00 00")->planes.size(), 3u);

  // SerializeObject appends, so the 9 has to stay in front. The declared type IPart adds the tag
  // 06, which the same group did not have above.
  std::vector<uint8_t> bytes = {9};
  StowbinSerializer::SerializeObject(IPart::StaticType(), group.Get(), bytes);
  EXPECT_EQ(bytes, Bytes("09 06 01 0F 01 00 00 00 03 02 01 04 04 00 FF 02 00 00 00"));
  EXPECT_TRUE(
      rt::Is<SlotGroupConf>(StowbinSerializer::DeserializeObject(IPart::StaticType(), std::span(bytes).subspan(1))));
}

TEST(Format, LengthsTakeAsFewBytesAsTheyCan) {
  // A length up to 127 is one byte. Beyond that a code comes first, 84 for two bytes and 82 for
  // four, so 128 is 84 80 00.
  const std::pair<int, std::string> lengths[] = {
      {127, "7F"},         {128, "84 80 00"},         {200, "84 C8 00"},        {300, "84 2C 01"},
      {32767, "84 FF 7F"}, {32768, "82 00 80 00 00"}, {40000, "82 40 9C 00 00"}};
  for (const auto& [first, firstHex] : lengths) {
    for (const auto& [second, secondHex] : lengths) {
      // The two counts of a text take eight bytes, so first - 8 letters make a member of exactly
      // first bytes.
      Identity identity{std::string(first - 8, 'a'), std::string(second - 8, 'b')};
      std::vector<uint8_t> expected = Bytes("02 " + firstHex + " " + secondHex);
      for (const Text& text : {identity.id, identity.variant}) std::ranges::copy(Write(text), back_inserter(expected));
      ASSERT_EQ(Write(identity), expected) << first << " " << second;
      ASSERT_EQ(StowbinSerializer::Deserialize<Identity>(expected).variant, identity.variant);
    }
  }
  for (std::string two :
       {"87 02", "86 02", "85 02 00", "84 02 00", "83 02 00*3", "82 02 00*3", "81 02 00*7", "80 02 00*7"}) {
    Ref<SelfSlotIOConf> record;
    // Wider codes than needed are accepted too. The unknown member of length 2 skips AA BB, and CC
    // must stay unread, hence size() - 1.
    std::vector<uint8_t> bytes = Bytes("01 " + two + " AA BB CC");
    EXPECT_EQ(StowbinSerializer::Deserialize(bytes, record), bytes.size() - 1) << two;
  }
}

TEST(Format, TextsAreAlwaysValid) {
  // A positive count means UTF-16 units. In the next case the last 3D D8 is half of a surrogate
  // pair and becomes U+FFFD.
  EXPECT_EQ(Read<std::string>("01 00 00 00 61 00"), "a");
  EXPECT_EQ(Read<std::string>("03 00 00 00 3D D8 3B DC 3D D8"), "🐻\uFFFD");
  // The complement of -4 gives 3 bytes. The unit count of zero is accepted although three
  // characters follow.
  EXPECT_EQ(Read<std::string>("FC FF FF FF 00*4 61 FF 62"), "a\uFFFDb");
  EXPECT_EQ(Read<std::string>("FF*4"), "");
  EXPECT_EQ(Write(std::string("12345678\xED\xA0\xBD")), Write(std::string("12345678\uFFFD")));
  // The literal is split because a hex escape takes in all hex digits after it, and \xC3 would
  // swallow the 2345678.
  EXPECT_EQ(Write(std::string("\xC3"
                              "2345678")),
            Write(std::string("\uFFFD2345678")));

  auto wide = New<Stowbin::SerializerOptions>();
  wide->stringEncoding = Stowbin::StringEncoding::Utf16;
  // The bear takes two units, so the count is 3 and the member has 4 + 3 * 2 = 10 bytes, 0A.
  EXPECT_EQ(StowbinSerializer::Serialize(Identity{"a🐻", ""}, wide.Get()),
            Bytes("02 0A 04 03 00*3 61 00 3D D8 3B DC 00*4"));
}

TEST(Format, EveryKindOfMemberComesBack) {
  Ref<Everything> all = Everything::Filled();
  auto read = StowbinSerializer::Deserialize<Ref<Everything>>(Write(all));
  EXPECT_EQ(Write(read), Write(all));
  // NaN is unequal to itself, so real needs isnan, and whole records are compared by their bytes.
  EXPECT_TRUE(read->flag && read->small == INT16_MIN && read->large == INT64_MAX && std::isnan(read->real));
  EXPECT_EQ(read->position, all->position);
  EXPECT_EQ(read->moment.GetKind(), rt::DateTimeKind::Utc);
  EXPECT_EQ(read->text, all->text);
  EXPECT_EQ(read->switches, all->switches);
  EXPECT_EQ(read->others, all->others);
  EXPECT_EQ(read->rows, all->rows);
  EXPECT_EQ(read->pair, all->pair);
  EXPECT_EQ(read->parts.size(), 5u);

  std::vector<uint8_t> bytes = Write(all);
  // clear keeps the capacity, so the buffer already fits the same data and the second writing must
  // get by without an allocation.
  bytes.clear();
  const rt::Type& type = rt::TypeOf<Ref<Everything>>();
  int64_t before = test_support::CountAllocations();
  StowbinSerializer::Serialize(type, &all, bytes);
  EXPECT_EQ(test_support::CountAllocations(), before);
}

TEST(Versions, MissingMembersAreZeroInANewRecordAndKeptInAnExistingOne) {
  // Members are left out by an empty table, a short table or zero lengths. A new record gets 0 and
  // null for them, not the -1 and the SelfSlotIOConf of its constructor; notSaved has no slot and
  // keeps 7.
  for (const char* hex : {"00", "02 00 01 FF", "03 00 00 00"}) {
    auto made = Read<Ref<SlotConf>>(hex);
    EXPECT_TRUE(made->index == 0 && !made->ioConf && made->notSaved == 7) << hex;
    Ref<SlotConf> existing = New<SlotConf>(), variable = existing;
    StowbinSerializer::Deserialize(Bytes(hex), variable);
    EXPECT_TRUE(variable == existing && existing->index == -1 && existing->ioConf) << hex;
  }
  std::vector<uint8_t> older = Write(Named<FloatProperty>("size"));
  // The data ends at slot 20, so the lists in slots 30 and 31 become null instead of staying empty
  // as constructed.
  auto made = StowbinSerializer::Deserialize<Ref<BoolProperty>>(older);
  EXPECT_TRUE(made->name == "size" && made->actionsOnChange && !made->onActions && !made->offActions);
  // What the constructor made is not filled in: this would be a member of another class.
  EXPECT_TRUE(rt::Is<SlotGroupConf>(Read<Ref<SlotConf>>("01 02 06 00")->ioConf));

  // Structs always start from zero.
  for (const char* hex : {"FF", "01 04 FF*4"}) {
    // FF is a null struct, the other data holds one null member. Either way variant ends up null,
    // neither the old value nor its default.
    Identity identity{"old", "old"};
    StowbinSerializer::Deserialize(Bytes(hex), identity);
    EXPECT_TRUE(!identity.id && !identity.variant) << hex;
  }
  EXPECT_EQ(Read<BagPointer>("FF").hash, 0);
  BagPointer shorter = Read<BagPointer>("02 00*4 01");
  EXPECT_TRUE(shorter.id == "" && shorter.unique && shorter.hash == 0);
}

TEST(Versions, UnknownSlotsAndGapsAreSkipped) {
  auto newer = Named<BoolProperty>("on");
  newer->variableId = "id";
  newer->onActions = {New<SelfSlotIOConf>()};
  newer->offActions = {Everything::Filled()};
  std::vector<uint8_t> bytes = Write(std::vector{newer, Named<BoolProperty>("next")});
  // Both classes use slot 30, so onActions arrives as actionsOnTrigger. Slots 10, 20 and 31 are
  // unknown here and passed over by length; finding "next" shows that the reader stopped at the
  // right byte.
  auto read = StowbinSerializer::Deserialize<std::vector<Ref<TriggerProperty>>>(bytes);
  EXPECT_EQ(read.at(0)->name, "on");
  EXPECT_TRUE(rt::Is<SelfSlotIOConf>(read[0]->actionsOnTrigger->at(0)));
  EXPECT_EQ(read.at(1)->name, "next");
  // FE announces 254 lengths: two zeros, 4 for index, 250 zeros and 1 for the last slot, whose AA
  // is skipped.
  EXPECT_EQ(Read<Ref<SlotConf>>("FE 00 00 04 00*250 01 09 00*3 AA")->index, 9);
  // The length of a known member is not checked.
  EXPECT_EQ(Read<Ref<SlotConf>>("03 00 00 01 09 00*3")->index, 9);
}

TEST(ReadingInPlace, KeepsRecordsAndArraysOfTheSameLength) {
  auto slot = New<SlotConf>();
  auto group = New<SlotGroupConf>();
  group->slots = {slot};
  Ref<IPart> variable = group;
  // Tag 6 matches the class of the existing group and one item meets an array of one, so both
  // objects are filled in place.
  StowbinSerializer::Deserialize(Bytes("06 01 0C 01 00*3 03 00 00 04 05 00*3"), variable);
  EXPECT_TRUE(variable == group && group->slots->at(0) == slot && slot->index == 5);
  // Two items do not fit an array of one, so new records in a new array replace it.
  StowbinSerializer::Deserialize(Bytes("06 01 06 02 00*3 00 00"), variable);
  EXPECT_TRUE(group->slots->size() == 2 && group->slots->at(0) != slot);
  StowbinSerializer::Deserialize(Bytes("06 01 04 FF*4"), variable);
  EXPECT_FALSE(group->slots);
  // Tag 4 names SelfSlotIOConf while the variable holds a SlotGroupConf. The mismatch is an error,
  // not a replacement.
  EXPECT_THROW(StowbinSerializer::Deserialize(Bytes("04 00"), variable), rt::InvalidCastException);
  StowbinSerializer::Deserialize(Bytes("FF"), group);
  EXPECT_TRUE(group.IsNull());

  // A plain vector counts as a list, whose items are made anew even when the count matches. The
  // map below drops its old key, and its byte 07 reads as true.
  std::vector list = {slot};
  StowbinSerializer::Deserialize(Bytes("01 00*3 00"), list);
  EXPECT_TRUE(list.size() == 1 && list[0] != slot);
  rt::OrderedMap<uint8_t, bool> map = {{1, true}};
  StowbinSerializer::Deserialize(Bytes("01 00*3 02 07"), map);
  EXPECT_EQ(map, (rt::OrderedMap<uint8_t, bool>{{2, true}}));
}

// Written as its bare items. Whether they are treated as an array or as a list depends on the
// member that refers to it, as in Rack.
class SharedSlots : public rt::Object {
 public:
  std::vector<Ref<SlotConf>> items = {New<SlotConf>()};
  RT_TEMPLATE_OBJECT(SharedSlots, RT_MARK(Stowbin::SharedCollection), STOWBIN_FIELD(0, items))
};
class Rack : public rt::Object {
 public:
  Ref<SharedSlots> array = New<SharedSlots>(), list = New<SharedSlots>();
  RT_TEMPLATE_OBJECT(Rack, STOWBIN_RECORD, STOWBIN_FIELD(0, array).With(Stowbin::Array), STOWBIN_FIELD(1, list))
};

TEST(ReadingInPlace, TellsSharedArraysFromSharedLists) {
  auto rack = New<Rack>();
  Ref<SlotConf> inArray = rack->array->items[0], inList = rack->list->items[0];
  // The first member has 0x0C bytes with index 5, the second has 5 bytes with an empty record.
  // Counts match in both, yet just the array keeps its record.
  StowbinSerializer::Deserialize(Bytes("02 0C 05 01 00*3 03 00 00 04 05 00*3 01 00*3 00"), rack);
  EXPECT_TRUE(rack->array->items.at(0) == inArray && inArray->index == 5);
  EXPECT_TRUE(rack->list->items.at(0) != inList);
}

TEST(ReadingInPlace, AFailureLeavesTheRecordsOwnMembers) {
  std::vector<uint8_t> bytes = Write(Everything::Filled());
  // Cuts the data after 0, 3, 6 and so on bytes. A new reference must stay null and an existing
  // record must keep its members, even those whose bytes came before the cut.
  for (size_t size = 0; size < bytes.size(); size += 3) {
    Ref<Everything> made, existing = New<Everything>();
    existing->text = "old";
    EXPECT_THROW(StowbinSerializer::Deserialize(std::span(bytes).first(size), made), StowbinSerializationException);
    EXPECT_THROW(StowbinSerializer::Deserialize(std::span(bytes).first(size), existing), StowbinSerializationException);
    ASSERT_TRUE(!made && existing->text == "old" && !existing->flag && !existing->bag.id && !existing->shared) << size;
  }
}

TEST(BadData, IsRefusedWithItsReason) {
  // Pairs of data and a part of the expected message. FA E8 03 is tag 1000, Everything, and the
  // zeros after the member count lead to the slot under test: 0A 00*9 01 reaches slot 9, bag,
  // where 04 exceeds its three members. Length code 84 is signed, so 7F FF gives -129, while 83 is
  // unsigned and 00 00 00 80 overflows an int.
  const std::pair<const char*, const char*> cases[] = {
      {"", "ends too early"},
      {"02", "invalid tag 2 of the union Sample.IPart (at byte 1 of 1)"},
      {"03 00", "Sample.ToggleProperty has no binary form"},
      {"04 01 05 00", "ends too early"},
      {"04 01 FF", "negative length"},
      {"04 01 86 87", "negative length"},
      {"04 01 84 7F FF", "negative length"},
      {"04 01 83 00 00 00 80", "overflows"},
      {"04 01 81 FF*8", "overflows"},
      {"06 01 04 FF FF FF 7F", "ends too early"},
      {"06 01 04 FE FF FF FF", "negative count"},
      {"07 01 04 FF FF FF 7F", "too many references"},
      {"01 01 04 00 00 00 80 00*4", "ends too early"},
      {"01 01 04 FF FF FF 7F", "ends too early"},
      {"01 01 09 FE FF FF FF 07 00*3 61", "more characters"},
      {"FA E8 03 07 00*6 08 FF*7 3F", "outside the years"},
      {"FA E8 03 0A 00*9 01 04", "invalid member count"},
      {"FA E8 03 0C 00*11 01 02 00*3 00*4 01 00*4 00", "same key twice"},
      {"FA E8 03 0D 00*12 01 01 00*3 00*4 70", "invalid tag 112"},
      {"FA E8 03 0F 00*14 01 01 00*3 00*4", "an array of 2 has 1 items"},
  };
  for (auto [hex, reason] : cases) {
    EXPECT_TRUE(IsRefused([hex] { Read<Ref<IPart>>(hex); }, reason)) << hex;
  }
  std::string endless;
  // Each round opens a group with one SlotConf whose ioConf is the group of the next round. The
  // lengths of 01 are too small, which passes because known members are not measured against them.
  for (int i = 0; i < 20000; ++i) endless += "06 01 01 01 00*3 01 01 ";
  EXPECT_TRUE(IsRefused([&] { Read<Ref<IPart>>(endless); }, "nested too deeply"));
}

// STOWBIN_DAMAGED_RECORDS sets the length of the run.
TEST(BadData, EndsInAnErrorOrInAValueThatCanBeSaved) {
  const char* wanted = std::getenv("STOWBIN_DAMAGED_RECORDS");
  const int rounds = wanted ? std::atoi(wanted) : 600;
  const std::vector<uint8_t> sound = Write(Ref<IPart>(Everything::Filled()));
  // Bytes that mean something in headers, such as null, a wide tag or a length code, reach more
  // branches than random ones.
  const uint8_t telling[] = {0, 1, 0x7F, 0x80, 0x82, 0x84, 0xFA, 0xFE, 0xFF};
  // The fixed seed repeats the same damage in every run.
  std::mt19937 random(15);
  int refused = 0;
  for (int round = 0; round < rounds; ++round) {
    // Every fifth round also cuts the data but leaves at least one byte, which the modulo by
    // bytes.size() needs.
    std::vector<uint8_t> bytes(sound.begin(),
                               round % 5 == 0 ? sound.begin() + 1 + random() % sound.size() : sound.end());
    // i starts at 0 to 3 and runs down to 0, so one to four bytes are overwritten.
    for (int i = random() % 4; i >= 0; --i)
      bytes[random() % bytes.size()] = random() % 2 ? uint8_t(random()) : telling[random() % std::size(telling)];
    Ref<IPart> part = round % 2 ? Everything::Filled() : nullptr;
    try {
      StowbinSerializer::Deserialize(bytes, part);
    } catch (const StowbinSerializationException&) {
      ++refused;
    } catch (const rt::InvalidCastException&) {
      ++refused;
    }
    // Runs after a refusal too: whatever part holds by now must be writable and survive another
    // round trip.
    std::vector<uint8_t> saved = Write(part);
    ASSERT_EQ(Write(StowbinSerializer::Deserialize<Ref<IPart>>(saved)), saved) << round;
  }
  // With 600 rounds, more than 150 must be refused and at least one must pass, or the damage would
  // be too weak or too strong to test both outcomes.
  EXPECT_GT(refused, rounds / 4);
  EXPECT_LT(refused, rounds);
}

struct HalfDescribed {
  int kept, lost;
  RT_TEMPLATE_RECORD(HalfDescribed, RT_FIELD(kept))
};
struct TooManySlots {
  Text value;
  RT_TEMPLATE_RECORD(TooManySlots, STOWBIN_RECORD, STOWBIN_FIELD(249, value))
};
struct SameOrder {
  Text a, b;
  RT_TEMPLATE_RECORD(SameOrder, STOWBIN_RECORD, STOWBIN_FIELD(1, a), STOWBIN_FIELD(1, b))
};

TEST(Writing, RefusesWhatCouldNotBeReadBack) {
  auto expectRefused = [](const auto& value, const char* reason) {
    // These two bytes must be all that is left after a refusal, even when a good item comes before
    // the bad one.
    std::vector<uint8_t> bytes = {1, 2};
    auto write = [&] { StowbinSerializer::Serialize(rt::TypeOf<std::decay_t<decltype(value)>>(), &value, bytes); };
    EXPECT_TRUE(IsRefused(write, reason));
    EXPECT_EQ(bytes, Bytes("01 02")) << reason;
  };
  expectRefused(HalfDescribed(), "HalfDescribed has no binary form");
  expectRefused(TooManySlots(), "no number from 0 to 248");
  expectRefused(SameOrder(), "two members of order 1");
  expectRefused(std::vector<Ref<IPart>>{nullptr, New<ToggleProperty>()}, "ToggleProperty has no binary form");
  expectRefused(rt::Box(Identity()), "a boxed Sample.Identity has no binary form");
  // Both keys turn into U+FFFD and would collide on reading. The keys at the end of the test stay
  // apart through a and b.
  expectRefused(rt::OrderedMap<std::string, int>{{"\xFE", 1}, {"\xFF", 2}}, "differ only in invalid characters");
  expectRefused(std::vector<Ref<rt::Transform>>(70000), "too many references");
  auto circle = New<Everything>();
  // The record now holds itself, so writing would not end without a limit on depth.
  circle->parts = {circle};
  expectRefused(circle, "nested too deeply");
  circle->parts.clear();
  EXPECT_NO_THROW(Write(rt::OrderedMap<std::string, int>{{"a\xFE", 1}, {"b\xFF", 2}}));
}

}  // namespace
}  // namespace Sample
