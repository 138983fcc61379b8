#include "engine/files/ZipArchive.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <cerrno>
#include <cstring>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/FileError.h"
#include "engine/files/ScriptFiles.h"

namespace rt {
namespace {

constexpr uint16_t Stored = 0, Deflated = 8, Encrypted = 1;
constexpr int64_t EndSize = 22, End64Size = 56, Locator64Size = 20, EntrySize = 46, HeaderSize = 30;

// Little-endian numbers of a record that is known to be long enough.
template <class T>
T Number(const uint8_t* bytes) {
  T value = 0;
  for (size_t i = sizeof(T); i-- > 0;) value = static_cast<T>(value << 8 | bytes[i]);
  return value;
}

// Finds the last end record whose comment ends with the bytes, or else the last one that padding follows.
std::optional<int64_t> FindEndRecord(std::span<const uint8_t> tail) {
  std::optional<int64_t> padded;
  for (int64_t at = std::ssize(tail) - EndSize; at >= 0; --at) {
    if (Number<uint32_t>(&tail[at]) != 0x06054b50) continue;
    int64_t end = at + EndSize + Number<uint16_t>(&tail[at + 20]);
    if (end == std::ssize(tail)) return at;
    if (end < std::ssize(tail) && !padded) padded = at;
  }
  return padded;
}

}  // namespace

// Reads one entry. Positions are those of the plain bytes.
class ZipEntryStream : public Stream {
  RT_LOCAL_OBJECT(ZipEntryStream, Stream)
  ZipEntryStream(Ref<const ZipArchive> archive, size_t index, int64_t start)
      : _archive(std::move(archive)),
        _entry(_archive->GetEntries()[index]),
        _place(_archive->_places[index]),
        _packedAt(start) {
    if (_place.method == Stored) return;
    if (inflateInit2(&_inflater, -MAX_WBITS) != Z_OK) throw Exception("No memory to unpack '" + _entry.name + "'");
    _input.resize(static_cast<size_t>(std::min<int64_t>(_entry.packedSize, 64 << 10)));
    _packedEnd = start + _entry.packedSize;
  }
  bool CanRead() const override { return true; }
  bool CanSeek() const override { return _place.method == Stored; }
  int64_t GetLength() const override { return _entry.size; }
  int64_t GetPosition() const override { return _position; }
  void SetPosition(int64_t position) override {
    if (!CanSeek()) return Stream::SetPosition(position);
    if (position < 0) throw ArgumentOutOfRangeException("position");
    _position = position;
  }
  size_t Read(std::span<uint8_t> buffer) override {
    if (buffer.empty()) return 0;
    size_t count = _place.method == Stored ? ReadStored(buffer) : Inflate(buffer);
    // A reader that jumps about gets no check: it has not seen everything.
    if (_position == _checked) {
      _crc = static_cast<uint32_t>(crc32_z(_crc, buffer.data(), count));
      _checked += static_cast<int64_t>(count);
      if (_checked == _entry.size && _crc != _place.crc) Refuse("has a wrong checksum");
    }
    _position += static_cast<int64_t>(count);
    return count;
  }

 protected:
  ~ZipEntryStream() override {
    if (_place.method != Stored) inflateEnd(&_inflater);
  }

 private:
  [[noreturn]] void Refuse(const char* why) const { _archive->Refuse("'" + _entry.name + "' " + why); }

  size_t ReadStored(std::span<uint8_t> buffer) {
    if (_position >= _entry.size) return 0;
    buffer = buffer.first(std::min(buffer.size(), static_cast<size_t>(_entry.size - _position)));
    _archive->ReadAt(_packedAt + _position, buffer);
    return buffer.size();
  }

  size_t Inflate(std::span<uint8_t> buffer) {
    _inflater.next_out = buffer.data();
    uInt room = static_cast<uInt>(std::min<size_t>(buffer.size(), 1u << 30));
    _inflater.avail_out = room;
    while (_inflater.avail_out == room && !_ended) {
      if (_inflater.avail_in == 0) {
        size_t count =
            static_cast<size_t>(std::min<int64_t>(_packedEnd - _packedAt, static_cast<int64_t>(_input.size())));
        _archive->ReadAt(_packedAt, std::span(_input).first(count));
        _packedAt += static_cast<int64_t>(count);
        _inflater.next_in = _input.data();
        _inflater.avail_in = static_cast<uInt>(count);
      }
      // Without input it may still hold output; when it does not, the entry was cut off.
      int result = inflate(&_inflater, Z_NO_FLUSH);
      if (result != Z_OK && result != Z_STREAM_END) Refuse("is damaged");
      _ended = result == Z_STREAM_END;
    }
    size_t count = room - _inflater.avail_out;
    int64_t reached = _position + static_cast<int64_t>(count);
    if (reached > _entry.size) Refuse("is longer than it says");
    if (_ended && reached < _entry.size) Refuse("is shorter than it says");
    return count;
  }

  Ref<const ZipArchive> _archive;
  const ArchiveEntry& _entry;
  const ZipArchive::Place& _place;
  z_stream _inflater = {};
  std::vector<uint8_t> _input;
  int64_t _packedAt;
  int64_t _packedEnd = 0;
  bool _ended = false;
  int64_t _position = 0;
  int64_t _checked = 0;
  uint32_t _crc = 0;
};

ZipArchive::ZipArchive(const std::string& path, int64_t start, int64_t length)
    : Archive(path), _start(start) {
  ScriptFiles::CheckOpening(path, ScriptFiles::Use::Read);
  _file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (_file < 0) ThrowFileError(errno, path);
  struct stat info;
  if (fstat(_file, &info) != 0) ThrowFileError(errno, path);
  if (start < 0 || start > info.st_size) throw ArgumentOutOfRangeException("start");
  _length = length < 0 ? info.st_size - start : length;
  if (_length > info.st_size - start) throw ArgumentOutOfRangeException("length");
  ReadDirectory();
}

void ZipArchive::Refuse(const std::string& why) const {
  throw InvalidDataException("The archive '" + GetPath() + "' is damaged: " + why);
}

void ZipArchive::ReadAt(int64_t position, std::span<uint8_t> buffer) const {
  if (position < 0 || position > _length || static_cast<int64_t>(buffer.size()) > _length - position)
    Refuse("it ends too early");
  while (!buffer.empty()) {
    ssize_t count = pread(_file, buffer.data(), buffer.size(), _start + position);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) ThrowFileError(errno, GetPath());
    if (count == 0) Refuse("it was cut while open");
    position += count;
    buffer = buffer.subspan(static_cast<size_t>(count));
  }
}

// The list of entries stands at the end, found through the end record, which a comment of up to 64 KB may follow.
void ZipArchive::ReadDirectory() {
  if (_length < EndSize) Refuse("it is too short for a zip file");
  std::vector<uint8_t> tail(static_cast<size_t>(std::min<int64_t>(_length, EndSize + 0xFFFF)));
  int64_t tailStart = _length - static_cast<int64_t>(tail.size());
  ReadAt(tailStart, tail);
  std::optional<int64_t> end = FindEndRecord(tail);
  if (!end) Refuse("it has no list of entries");
  const uint8_t* record = &tail[*end];
  bool isPadded = *end + EndSize + Number<uint16_t>(record + 20) < std::ssize(tail);
  uint64_t count = Number<uint16_t>(record + 10), size = Number<uint32_t>(record + 12),
           offset = Number<uint32_t>(record + 16);
  int64_t recordStart = tailStart + *end;
  // Large archives keep the true numbers in a second record in front of it.
  uint8_t locator[Locator64Size];
  if (recordStart >= Locator64Size + End64Size) {
    ReadAt(recordStart - Locator64Size, locator);
    if (Number<uint32_t>(locator) == 0x07064b50) {
      recordStart -= Locator64Size + End64Size;
      uint8_t large[End64Size];
      ReadAt(recordStart, large);
      if (Number<uint32_t>(large) != 0x06064b50) Refuse("its end record is wrong");
      count = Number<uint64_t>(large + 32);
      size = Number<uint64_t>(large + 40);
      offset = Number<uint64_t>(large + 48);
    }
  }
  uint64_t limit = static_cast<uint64_t>(recordStart);
  if (size > limit || offset > limit - size || count > size / EntrySize) Refuse("its list of entries lies outside");
  // Bytes in front of the first entry, such as a program's, shift everything.
  int64_t shift = recordStart - static_cast<int64_t>(offset + size);
  // With bytes on both sides it is an archive that was stored in another one, whose own end is cut off.
  if (isPadded && shift != 0) Refuse("it has no list of entries");

  std::vector<uint8_t> directory(size);
  int64_t directoryStart = recordStart - static_cast<int64_t>(size);
  ReadAt(directoryStart, directory);
  std::vector<ArchiveEntry> entries(count);
  _places.resize(count);
  size_t at = 0;
  for (size_t i = 0; i < count; ++i) {
    const uint8_t* bytes = directory.data() + at;
    if (size - at < EntrySize || Number<uint32_t>(bytes) != 0x02014b50) Refuse("its list of entries is wrong");
    size_t nameLength = Number<uint16_t>(bytes + 28), extraLength = Number<uint16_t>(bytes + 30);
    size_t whole = EntrySize + nameLength + extraLength + Number<uint16_t>(bytes + 32);
    if (size - at < whole) Refuse("its list of entries ends too early");
    ArchiveEntry& entry = entries[i];
    entry.name.assign(reinterpret_cast<const char*>(bytes + EntrySize), nameLength);
    entry.isFolder = entry.name.ends_with('/');
    uint64_t numbers[] = {Number<uint32_t>(bytes + 24), Number<uint32_t>(bytes + 20), Number<uint32_t>(bytes + 42)};
    // Numbers that are too large stand in an extra field, in this order.
    const uint8_t* extra = bytes + EntrySize + nameLength;
    for (const uint8_t* end = extra + extraLength; end - extra >= 4;) {
      size_t length = std::min<size_t>(Number<uint16_t>(extra + 2), static_cast<size_t>(end - extra - 4));
      if (Number<uint16_t>(extra) == 1) {
        const uint8_t* large = extra + 4;
        for (uint64_t& number : numbers) {
          if (number != 0xFFFFFFFF) continue;
          if (extra + 4 + length - large < 8) Refuse("'" + entry.name + "' has no size");
          number = Number<uint64_t>(large);
          large += 8;
        }
      }
      extra += 4 + length;
    }
    for (uint64_t number : numbers)
      if (number > static_cast<uint64_t>(INT64_MAX) / 2048) Refuse("'" + entry.name + "' is impossibly large");
    entry.size = static_cast<int64_t>(numbers[0]);
    entry.packedSize = static_cast<int64_t>(numbers[1]);
    _places[i] = {static_cast<int64_t>(numbers[2]) + shift, 0, Number<uint32_t>(bytes + 16),
                  Number<uint16_t>(bytes + 10), Number<uint16_t>(bytes + 8)};
    at += whole;
  }
  if (size - at >= EntrySize && Number<uint32_t>(&directory[at]) == 0x02014b50)
    Refuse("it has more entries than it says");
  SetEntries(std::move(entries));
  CheckPlaces(directoryStart);
}

// Small archives that unpack to endless data let entries share their bytes, or state more than packing can save.
void ZipArchive::CheckPlaces(int64_t directory) {
  std::vector<size_t> order(_places.size());
  std::iota(order.begin(), order.end(), size_t{0});
  std::ranges::sort(order, {}, [&](size_t i) { return _places[i].header; });
  for (size_t k = 0; k < order.size(); ++k) {
    const ArchiveEntry& entry = GetEntries()[order[k]];
    Place& place = _places[order[k]];
    place.limit = k + 1 < order.size() ? _places[order[k + 1]].header : directory;
    if (place.header < 0 || place.limit > directory || entry.packedSize > place.limit - place.header - HeaderSize)
      Refuse("'" + entry.name + "' overlaps with something else");
    bool plain = place.method == Stored && !(place.flags & Encrypted);
    if (plain ? entry.size != entry.packedSize : entry.size / 1032 > entry.packedSize)
      Refuse("'" + entry.name + "' states an impossible size");
  }
}

// The entry's own header may differ in length from what the list says.
int64_t ZipArchive::DataStart(size_t index) const {
  const ArchiveEntry& entry = EntryAt(index);
  const Place& place = _places[index];
  std::vector<uint8_t> bytes(HeaderSize + entry.name.size());
  ReadAt(place.header, bytes);
  const uint8_t* header = bytes.data();
  bool isSameName = Number<uint16_t>(header + 26) == entry.name.size() &&
                    std::memcmp(header + HeaderSize, entry.name.data(), entry.name.size()) == 0;
  int64_t start = place.header + HeaderSize + Number<uint16_t>(header + 26) + Number<uint16_t>(header + 28);
  if (Number<uint32_t>(header) != 0x04034b50 || !isSameName || entry.packedSize > place.limit - start)
    Refuse("the header of '" + entry.name + "' is wrong");
  return start;
}

Ref<Stream> ZipArchive::OpenEntry(size_t index) const {
  int64_t start = DataStart(index);
  const Place& place = _places[index];
  if ((place.flags & Encrypted) || (place.method != Stored && place.method != Deflated))
    throw NotSupportedException("'" + GetEntries()[index].name + "' in '" + GetPath() +
                                "' is packed in a way that is not supported");
  return New<ZipEntryStream>(Ref<const ZipArchive>(this), index, start);
}

std::optional<int64_t> ZipArchive::GetPlainStart(size_t index) const {
  EntryAt(index);
  if (_places[index].method != Stored || (_places[index].flags & Encrypted)) return {};
  return _start + DataStart(index);
}

}  // namespace rt
