/*
 * Registers the sample records with the reflection and the serializer, and builds the test values
 * that need code. The order given to a field is its slot in the length table, and the tag given to
 * a class is how it is told from the other members of the IPart union. Both are part of the bytes
 * that the tests spell out, so changing a number here breaks the expected data there.
 */
#include "saving/stowbin-hybrid/tests/Records.h"

#include "engine/core/text/Text.h"

namespace Sample {

RT_CLASS(IPart, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(SelfSlotIOConf, RT_BASES(IPart), STOWBIN_RECORD, STOWBIN_TAG(IPart, 4));
// The numbers and not the order of this list decide the layout: ioConf, popper, index. notSaved
// has no number and is left out of the data.
RT_CLASS(SlotConf, STOWBIN_RECORD, STOWBIN_FIELD(2, index), STOWBIN_FIELD(0, ioConf), STOWBIN_FIELD(1, popper),
         RT_FIELD(notSaved));
RT_CLASS(SlotGroupConf, RT_BASES(IPart), STOWBIN_RECORD, STOWBIN_TAG(IPart, 6),
         STOWBIN_FIELD(0, slots).With(Stowbin::Array));
RT_CLASS(Property, RT_BASES(IPart), STOWBIN_FIELD(0, name));
RT_CLASS(FloatProperty, RT_BASES(ValueProperty<float>), STOWBIN_RECORD, STOWBIN_TAG(IPart, 1));
RT_CLASS(BoolProperty, RT_BASES(ValueProperty<bool>), STOWBIN_RECORD, STOWBIN_TAG(IPart, 0),
         STOWBIN_FIELD(30, onActions), STOWBIN_FIELD(31, offActions));
// Shares slot 30 with onActions of BoolProperty, so the data of one can be read as the other.
RT_CLASS(TriggerProperty, RT_BASES(Property), STOWBIN_RECORD, STOWBIN_TAG(IPart, 5),
         STOWBIN_FIELD(30, actionsOnTrigger));
RT_CLASS(ToggleProperty, RT_BASES(BoolProperty), STOWBIN_TAG(IPart, 3));
RT_CLASS(Planes, RT_BASES(IPart), STOWBIN_RECORD, STOWBIN_TAG(IPart, 7), STOWBIN_FIELD(0, planes),
         STOWBIN_FIELD(1, target));
// No field has a number, so the struct is saved as its memory, 8 bytes with the padding.
RT_CLASS(ParentData, RT_FIELD(slot), RT_FIELD(kind));
RT_CLASS(BagPointer, RT_MARK(Stowbin::ObjectForm), STOWBIN_FIELD(0, id), STOWBIN_FIELD(1, unique),
         STOWBIN_FIELD(2, hash));
RT_CLASS(Identity, STOWBIN_RECORD, STOWBIN_FIELD(0, id), STOWBIN_FIELD(1, variant));
RT_CLASS(Numbers, RT_MARK(Stowbin::SharedCollection), STOWBIN_FIELD(0, items));
// Orders 3 and 16 are unused and leave zeros in the table of 18 lengths. Tag 1000 is too large for
// one byte.
RT_CLASS(Everything, RT_BASES(IPart), STOWBIN_RECORD, STOWBIN_TAG(IPart, 1000), STOWBIN_FIELD(0, flag),
         STOWBIN_FIELD(1, small), STOWBIN_FIELD(2, large), STOWBIN_FIELD(4, real), STOWBIN_FIELD(5, position),
         STOWBIN_FIELD(6, moment), STOWBIN_FIELD(7, parent), STOWBIN_FIELD(8, text), STOWBIN_FIELD(9, bag),
         STOWBIN_FIELD(10, identities), STOWBIN_FIELD(11, switches), STOWBIN_FIELD(12, others), STOWBIN_FIELD(13, rows),
         STOWBIN_FIELD(14, pair), STOWBIN_FIELD(15, shared), STOWBIN_FIELD(17, parts));

rt::Ref<Everything> Everything::Filled() {
  auto all = rt::New<Everything>();
  all->flag = true;
  all->small = INT16_MIN;
  all->large = INT64_MAX;
  all->real = std::numeric_limits<double>::quiet_NaN();
  all->position = {1, -2, 3};
  all->moment = rt::DateTime(2024, 2, 29).WithKind(rt::DateTimeKind::Utc);
  all->parent = {3, ChildKind::Preset};
  // 12 bytes, then 130 letters and two counts make 150 bytes, more than a one-byte length can
  // hold.
  all->text = "小熊 🐻 " + std::string(130, 'x');
  all->bag = {"bag", true, -9};
  all->identities = {{"cup", std::nullopt}, {"", "red"}};
  all->switches = {{"z", true}, {"a", false}};
  // The keys are out of order on purpose of the map, which has to keep them as added.
  all->others = {{3, 1.5f}, {1, "text"}, {2, nullptr}, {0, rt::Vector3(1, 2, 3)}};
  all->rows = {{}, {1, 2}};
  all->pair = {"left", std::nullopt};
  all->shared = rt::New<Numbers>();
  all->shared->items = {UINT32_MAX};
  auto group = rt::New<SlotGroupConf>();
  group->slots = {rt::New<SlotConf>(), nullptr};
  auto planes = rt::New<Planes>();
  planes->planes.resize(2);
  // The inner Everything is a default one; calling Filled here would recurse without end.
  all->parts = {group, nullptr, planes, rt::New<BoolProperty>(), rt::New<Everything>()};
  return all;
}

std::vector<uint8_t> Bytes(std::string_view hex) {
  std::vector<uint8_t> bytes;
  // stoi stops at the asterisk, so 00*12 gives the value 00, and the text from index 3 gives the
  // count 12. Words of two characters count once.
  for (const std::string& word : rt::Split(hex, " ", true))
    bytes.insert(bytes.end(), word.size() > 2 ? std::stoi(word.substr(3)) : 1, std::stoi(word, nullptr, 16));
  return bytes;
}

}  // namespace Sample
