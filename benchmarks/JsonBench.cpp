/*
 * Measures reading and writing of the same 5000 records with KSJson, the engine's own functions,
 * RapidJSON and nlohmann. Items makes the records once from a fixed seed, and Text holds them as
 * JSON written by KSJson; the readers start from Text, the record writers from Items. The document
 * benchmarks stay with each library's own tree, while the record benchmarks go to or from Item.
 * CountBytes closes each benchmark with the same measure of bytes.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <nlohmann/json.hpp>

#include "benchmarks/Comparisons.h"
#include "engine/core/Describe.h"
#include "engine/text/Json.h"
#include "foundation/ksjson/KSJson.h"

// Reading and writing JSON against two libraries that do nothing else: as a document of any shape, and as records with
// texts, numbers, positions and lists.
namespace json_bench {

using Kestrum::Brio::KSJson;

struct Place {
  RT_RECORD(Place)
  double x = 0, y = 0, z = 0;
};
// The fields are listed again in the nlohmann macro, in RT_CLASS at the end and in the two
// RapidJSON functions for records. A new field must go into all of them, or the libraries no
// longer do the same work.
struct Item {
  RT_RECORD(Item)
  int64_t id = 0;
  std::string name, description;
  double price = 0;
  bool isOpen = false;
  Place place;
  std::vector<std::string> tags;
  std::vector<int> counts;
};
// Must stand in the namespace of the types, because nlohmann finds the generated functions through
// argument-dependent lookup.
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(Place, x, y, z)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(Item, id, name, description, price, isOpen, place, tags, counts)

const std::vector<Item>& Items() {
  // Built at the first call and kept, so all benchmarks share one list.
  static const auto items = [] {
    std::vector<Item> result;
    uint64_t state = 1;
    // Gives a number from 0 to below - 1. The state wraps around at 64 bits as intended for such a
    // generator, and its upper 31 bits are used because the low ones are the least random.
    auto random = [&](uint64_t below) {
      state = state * 6364136223846793005 + 1442695040888963407;
      return (state >> 33) % below;
    };
    for (int i = 0; i < 5000; ++i) {
      // The quotes and the line break make readers and writers deal with escapes. The price has at
      // most two decimals, such as 1234 / 100.0 = 12.34.
      Item item{i, "Game " + std::to_string(i), "Feed the \"hungry\" rabbit,\nthen find its way home",
                random(10000) / 100.0, i % 3 == 0};
      // The odd divisor gives x many digits, which makes the conversion of numbers costly; y and z
      // are short ones.
      item.place = {random(1000000) / 1000003.0, -1.5 * i, 0.25};
      // Counts down: 3 gives tag3, tag2, tag1, and 0 leaves the list empty, a case that the
      // readers must handle as well.
      for (uint64_t k = random(4); k > 0; --k) item.tags.push_back("tag" + std::to_string(k));
      for (uint64_t k = random(8); k > 0; --k) item.counts.push_back(static_cast<int>(random(100000)));
      result.push_back(std::move(item));
    }
    return result;
  }();
  return items;
}
const std::string& Text() {
  static const std::string text = KSJson::Serialize(Items());
  return text;
}
// The length of Text serves for the writers too, even where a library's own output is a little
// longer or shorter, so that the rates are comparable.
void CountBytes(benchmark::State& state) { state.SetBytesProcessed(state.iterations() * Text().size()); }

void JsonReadDocument_KSJson(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KSJson::Deserialize(Text()));
  CountBytes(state);
}
void JsonReadDocument_RapidJson(benchmark::State& state) {
  for (auto _ : state) {
    // Made and destroyed inside the loop, so that the freeing of the tree counts, as it does for
    // the other libraries.
    rapidjson::Document document;
    document.Parse(Text().data(), Text().size());
    benchmark::DoNotOptimize(document.Size());
  }
  CountBytes(state);
}
void JsonReadDocument_Nlohmann(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json::parse(Text()));
  CountBytes(state);
}

void JsonReadRecords_KSJson(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KSJson::Deserialize<std::vector<Item>>(Text()));
  CountBytes(state);
}
void JsonReadRecords_Engine(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(rt::FromJson<std::vector<Item>>(Text()));
  CountBytes(state);
}
// RapidJSON has no mapping to structs, so the tree is parsed first and each field is then fetched
// by its key. The keys are those that KSJson writes into Text.
void JsonReadRecords_RapidJson(benchmark::State& state) {
  for (auto _ : state) {
    rapidjson::Document document;
    document.Parse(Text().data(), Text().size());
    std::vector<Item> items;
    for (const auto& value : document.GetArray()) {
      // The reference holds until the next emplace_back, which comes only after this record is
      // filled.
      Item& item = items.emplace_back();
      item.id = value["id"].GetInt64();
      item.name = value["name"].GetString();
      item.description = value["description"].GetString();
      item.price = value["price"].GetDouble();
      item.isOpen = value["isOpen"].GetBool();
      const auto& place = value["place"];
      item.place = {place["x"].GetDouble(), place["y"].GetDouble(), place["z"].GetDouble()};
      for (const auto& tag : value["tags"].GetArray()) item.tags.push_back(tag.GetString());
      for (const auto& count : value["counts"].GetArray()) item.counts.push_back(count.GetInt());
    }
    benchmark::DoNotOptimize(items);
  }
  CountBytes(state);
}
void JsonReadRecords_Nlohmann(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json::parse(Text()).get<std::vector<Item>>());
  CountBytes(state);
}

void JsonWriteDocument_KSJson(benchmark::State& state) {
  // Parsed before the loop, so that the writing alone is timed.
  auto value = KSJson::Deserialize(Text());
  for (auto _ : state) benchmark::DoNotOptimize(value->ToString());
  CountBytes(state);
}
void JsonWriteDocument_RapidJson(benchmark::State& state) {
  rapidjson::Document document;
  document.Parse(Text().data(), Text().size());
  for (auto _ : state) {
    rapidjson::StringBuffer buffer;
    rapidjson::Writer writer(buffer);
    document.Accept(writer);
    // Copies the buffer into a string, since the other libraries deliver their text as one too.
    benchmark::DoNotOptimize(std::string(buffer.GetString(), buffer.GetSize()));
  }
  CountBytes(state);
}
void JsonWriteDocument_Nlohmann(benchmark::State& state) {
  auto value = nlohmann::json::parse(Text());
  for (auto _ : state) benchmark::DoNotOptimize(value.dump());
  CountBytes(state);
}

void JsonWriteRecords_KSJson(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KSJson::Serialize(Items()));
  CountBytes(state);
}
void JsonWriteRecords_Engine(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(rt::ToJson(Items()));
  CountBytes(state);
}
// Writes straight from the records without a tree between, by calls in the order of the fields.
void JsonWriteRecords_RapidJson(benchmark::State& state) {
  for (auto _ : state) {
    rapidjson::StringBuffer buffer;
    rapidjson::Writer writer(buffer);
    // The length is passed along, which spares the writer a search for the end of the text.
    auto text = [&](const std::string& value) { writer.String(value.data(), static_cast<unsigned>(value.size())); };
    writer.StartArray();
    for (const Item& item : Items()) {
      writer.StartObject();
      // The comma just keeps a key and its value on one line. The writer expects one value after
      // each key, and a start for each end.
      writer.Key("id"), writer.Int64(item.id);
      writer.Key("name"), text(item.name);
      writer.Key("description"), text(item.description);
      writer.Key("price"), writer.Double(item.price);
      writer.Key("isOpen"), writer.Bool(item.isOpen);
      writer.Key("place"), writer.StartObject();
      writer.Key("x"), writer.Double(item.place.x);
      writer.Key("y"), writer.Double(item.place.y);
      writer.Key("z"), writer.Double(item.place.z);
      writer.EndObject();
      writer.Key("tags"), writer.StartArray();
      for (const std::string& tag : item.tags) text(tag);
      writer.EndArray();
      writer.Key("counts"), writer.StartArray();
      for (int count : item.counts) writer.Int(count);
      writer.EndArray();
      writer.EndObject();
    }
    writer.EndArray();
    benchmark::DoNotOptimize(std::string(buffer.GetString(), buffer.GetSize()));
  }
  CountBytes(state);
}
void JsonWriteRecords_Nlohmann(benchmark::State& state) {
  // Two steps are timed: the tree is built from the records, then written out.
  for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json(Items()).dump());
  CountBytes(state);
}

BENCHMARK(JsonReadDocument_KSJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonReadDocument_RapidJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonReadDocument_Nlohmann)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonReadRecords_KSJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonReadRecords_Engine)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonReadRecords_RapidJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonReadRecords_Nlohmann)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteDocument_KSJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteDocument_RapidJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteDocument_Nlohmann)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteRecords_KSJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteRecords_Engine)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteRecords_RapidJson)->Unit(benchmark::kMillisecond);
BENCHMARK(JsonWriteRecords_Nlohmann)->Unit(benchmark::kMillisecond);

// Only KSJson is held against RapidJSON; the engine and nlohmann are measured for information. The
// names must be those of the functions registered above.
const Comparisons comparisons{
    {"a JSON document read", "JsonReadDocument_KSJson", "RapidJSON", "JsonReadDocument_RapidJson", 1.2},
    {"a JSON document written", "JsonWriteDocument_KSJson", "RapidJSON", "JsonWriteDocument_RapidJson", 1.2},
    {"records read from JSON", "JsonReadRecords_KSJson", "RapidJSON", "JsonReadRecords_RapidJson", 1.2},
    {"records written as JSON", "JsonWriteRecords_KSJson", "RapidJSON", "JsonWriteRecords_RapidJson", 1.2},
};

// Gives the engine the fields of both records by name; these names have to agree with the keys in
// the RapidJSON functions.
RT_CLASS(Place, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));
RT_CLASS(Item, RT_FIELD(id), RT_FIELD(name), RT_FIELD(description), RT_FIELD(price), RT_FIELD(isOpen), RT_FIELD(place),
         RT_FIELD(tags), RT_FIELD(counts));

}  // namespace json_bench
