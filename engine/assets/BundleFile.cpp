#include "engine/assets/BundleFile.h"

#include <cstring>

#include "engine/core/Exception.h"
#include "engine/crypto/Hash.h"

namespace rt {
namespace {

constexpr uint32_t kVersion = 1;

struct Header {
  char mark[8];
  uint32_t version, count, textSize, crc;
  uint64_t fileSize;
};
struct Place {
  uint64_t offset, size;
  uint32_t crc, name, type, unused;
};
static_assert(std::endian::native == std::endian::little && sizeof(Header) == 32 && sizeof(Place) == 32);
constexpr char kMark[] = "KESTRUMB";

}  // namespace

BundleFile::BundleFile(std::string path, std::unique_ptr<ByteSource> source, uint32_t crc)
    : BundleContent(std::move(path)), _source(std::move(source)) {
  try {
    ReadTable();
    if (crc != 0 && crc != _crc) throw InvalidDataException("its checksum is not the expected one");
  } catch (const std::exception& error) {
    throw InvalidDataException(_path + " is no sound bundle: " + error.what(), std::current_exception());
  }
}

void BundleFile::ReadTable() {
  uint64_t size = uint64_t(_source->GetSize());
  auto check = [](bool isGood, const char* problem) {
    if (!isGood) throw InvalidDataException(problem);
  };
  check(size >= sizeof(Header), "it is too short");
  Bytes buffer;
  Header header;
  std::memcpy(&header, _source->Read(0, sizeof header, buffer).data(), sizeof header);
  check(std::memcmp(header.mark, kMark, sizeof header.mark) == 0, "it does not begin like one");
  check(header.version == kVersion, "it is of another version");
  check(header.fileSize == size, "its length is not what it says");
  uint64_t tableSize = uint64_t(header.count) * sizeof(Place) + header.textSize;
  check(tableSize <= size - sizeof header, "its table is longer than the file");
  ByteView table = _source->Read(sizeof header, tableSize, buffer);
  check(Crc32(table) == header.crc, "its table is damaged");
  _crc = header.crc;
  _table.assign(table.begin(), table.end());

  // What the checksum cannot tell: a table that was written wrong.
  const char* texts = reinterpret_cast<const char*>(_table.data() + header.count * sizeof(Place));
  check(header.textSize > 0 && texts[header.textSize - 1] == 0, "its texts have no end");
  uint64_t start = sizeof header + tableSize;
  _appId = texts;
  _entries.resize(header.count);
  for (uint32_t i = 0; i < header.count; ++i) {
    Place place;
    std::memcpy(&place, _table.data() + i * sizeof place, sizeof place);
    check(place.name < header.textSize && place.type < header.textSize, "a name lies outside");
    check(place.offset >= start && place.offset <= size && place.size <= size - place.offset, "an asset lies outside");
    _entries[i] = {texts + place.name, texts + place.type, int64_t(place.size), int64_t(place.offset), place.crc};
    check(i == 0 || _entries[i - 1].name <= _entries[i].name, "its names are in disorder");
  }
}

ByteView BundleFile::ReadEntry(const AssetEntry& entry, Bytes& buffer) const {
  ByteView bytes = _source->Read(entry.offset, size_t(entry.size), buffer);
  if (Crc32(bytes) != entry.crc) throw InvalidDataException("it is damaged");
  return bytes;
}

Bytes PackBundle(const std::string& appId, std::vector<AssetToPack> assets) {
  auto key = [](const AssetToPack& asset) { return std::tie(asset.name, asset.type); };
  std::ranges::sort(assets, {}, key);
  auto twin = std::ranges::adjacent_find(assets, {}, key);
  if (twin != assets.end()) throw ArgumentException("There are two assets " + twin->name + " of type " + twin->type);

  std::string texts = appId + '\0';
  std::unordered_map<std::string_view, uint32_t> typePlaces;
  std::vector<Place> places;
  uint64_t offset = 0;  // from where the assets begin
  for (const AssetToPack& asset : assets) {
    Place place{offset, asset.bytes.size(), Crc32(asset.bytes), uint32_t(texts.size()), 0, 0};
    texts += asset.name + '\0';
    auto [type, isNew] = typePlaces.try_emplace(asset.type, uint32_t(texts.size()));
    if (isNew) texts += asset.type + '\0';
    place.type = type->second;
    places.push_back(place);
    offset += asset.bytes.size();
  }
  uint64_t start = sizeof(Header) + places.size() * sizeof(Place) + texts.size();
  for (Place& place : places) place.offset += start;

  Bytes bundle(sizeof(Header));
  bundle.reserve(start + offset);
  auto add = [&](const void* data, size_t size) {
    auto from = static_cast<const uint8_t*>(data);
    bundle.insert(bundle.end(), from, from + size);
  };
  add(places.data(), places.size() * sizeof(Place));
  add(texts.data(), texts.size());
  Header header{{}, kVersion, uint32_t(places.size()), uint32_t(texts.size()), 0, start + offset};
  std::memcpy(header.mark, kMark, sizeof header.mark);
  header.crc = Crc32({bundle.data() + sizeof header, bundle.size() - sizeof header});
  std::memcpy(bundle.data(), &header, sizeof header);
  for (const AssetToPack& asset : assets) add(asset.bytes.data(), asset.bytes.size());
  return bundle;
}

}  // namespace rt
