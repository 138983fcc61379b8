/*
 * Writes and reads the same Entity with StowbinSerializer and with msgpack-cxx, one benchmark for
 * each direction and library. Stove supplies the values for all four. Both libraries use the same
 * structs, which therefore carry two descriptions of their members: MSGPACK_DEFINE inside and
 * RT_CLASS below.
 */
#include <benchmark/benchmark.h>

#define MSGPACK_NO_BOOST
#include <msgpack.hpp>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

// Writing and reading a record of 20 mixed members against msgpack-cxx. Both write into a buffer that they use again,
// and read into a new record.
namespace record_bench {

using Stowbin::StowbinSerializer;

struct Place {
  RT_RECORD(Place)
  float x = 0, y = 0, z = 0;
  MSGPACK_DEFINE(x, y, z)
};

// The members mix sizes, strings, lists and a nested record. A new member has to be added to both
// descriptions, or the two libraries no longer do the same work.
struct Entity {
  RT_RECORD(Entity)
  uint32_t id;
  std::string name;
  bool isActive;
  Place position;
  float range;
  std::string state;
  int32_t slot;
  int64_t savedAt;
  std::vector<int32_t> layers;
  uint8_t mode;
  double age;
  std::string variant;
  bool isLocked;
  int32_t amount;
  Place scale;
  std::vector<std::string> tags;
  int16_t priority;
  float speed;
  std::string title;
  int32_t capacity;
  // msgpack writes these as an array without names, so the order of the list alone says which
  // value is which.
  MSGPACK_DEFINE(id, name, isActive, position, range, state, slot, savedAt, layers, mode, age, variant, isLocked,
                 amount, scale, tags, priority, speed, title, capacity)
};

RT_CLASS(Place, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));
// Each member has a number of its own, here 0 to 19 in the order of declaration.
RT_CLASS(Entity, STOWBIN_RECORD, STOWBIN_FIELD(0, id), STOWBIN_FIELD(1, name), STOWBIN_FIELD(2, isActive),
         STOWBIN_FIELD(3, position), STOWBIN_FIELD(4, range), STOWBIN_FIELD(5, state), STOWBIN_FIELD(6, slot),
         STOWBIN_FIELD(7, savedAt), STOWBIN_FIELD(8, layers), STOWBIN_FIELD(9, mode), STOWBIN_FIELD(10, age),
         STOWBIN_FIELD(11, variant), STOWBIN_FIELD(12, isLocked), STOWBIN_FIELD(13, amount), STOWBIN_FIELD(14, scale),
         STOWBIN_FIELD(15, tags), STOWBIN_FIELD(16, priority), STOWBIN_FIELD(17, speed), STOWBIN_FIELD(18, title),
         STOWBIN_FIELD(19, capacity));

// The initializers must keep the order of declaration. Several values need the width of their
// type: the id is above 2,147,483,647 and fits only unsigned, and -300 doesn't fit in 8 bits. The
// title is three characters but nine bytes of UTF-8.
Entity Stove() {
  return {.id = 3'000'000'007,
          .name = "kitchen_stove",
          .isActive = true,
          .position = {1.5f, -20.25f, 3.125f},
          .range = 0.7f,
          .state = "Settle",
          .slot = -1,
          .savedAt = 638'400'000'000'000'000,
          .layers = {1, 10, 200, 3000, 40000, 500000},
          .mode = 2,
          .age = 1234.5678,
          .variant = "red enamel with four burners",
          .isLocked = false,
          .amount = 250,
          .scale = {1.1f, 1.1f, 1.1f},
          .tags = {"hot", "furniture", "craft"},
          .priority = -300,
          .speed = 3.5f,
          .title = "小火炉",
          .capacity = 100'000};
}

void WriteRecord(benchmark::State& state) {
  Entity entity = Stove();
  // This first writing gives the buffer its size. Clearing a vector keeps its capacity, so the
  // timed passes write into memory that is already there.
  std::vector<uint8_t> bytes = StowbinSerializer::Serialize(entity);
  Allocations allocations(state);
  for (auto _ : state) {
    // Makes the compiler treat the entity as changed, so it can't reuse the work of an earlier
    // pass.
    benchmark::DoNotOptimize(entity);
    bytes.clear();
    StowbinSerializer::Serialize(rt::TypeOf<Entity>(), &entity, bytes);
    benchmark::DoNotOptimize(bytes.data());
  }
}
BENCHMARK(WriteRecord);

void WriteRecordMsgpack(benchmark::State& state) {
  Entity entity = Stove();
  msgpack::sbuffer bytes;
  for (auto _ : state) {
    benchmark::DoNotOptimize(entity);
    bytes.clear();
    msgpack::pack(bytes, entity);
    benchmark::DoNotOptimize(bytes.data());
  }
}
BENCHMARK(WriteRecordMsgpack);

void ReadRecord(benchmark::State& state) {
  std::vector<uint8_t> bytes = StowbinSerializer::Serialize(Stove());
  for (auto _ : state) benchmark::DoNotOptimize(StowbinSerializer::Deserialize<Entity>(bytes));
}
BENCHMARK(ReadRecord);

void ReadRecordMsgpack(benchmark::State& state) {
  msgpack::sbuffer bytes;
  msgpack::pack(bytes, Stove());
  msgpack::zone zone;
  for (auto _ : state) {
    // Unpacked objects live in the zone, which would grow with every pass if it weren't cleared.
    // The Entity made by as() has its own strings and lists, so it doesn't depend on the zone.
    zone.clear();
    benchmark::DoNotOptimize(msgpack::unpack(zone, bytes.data(), bytes.size()).as<Entity>());
  }
}
BENCHMARK(ReadRecordMsgpack);

const Comparisons comparisons{
    {"a record written", "WriteRecord", "msgpack-cxx", "WriteRecordMsgpack", 1.5},
    {"a record read", "ReadRecord", "msgpack-cxx", "ReadRecordMsgpack", 1.5},
};

}  // namespace record_bench
