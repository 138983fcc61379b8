// Everything that starts with a 32-bit count, which is -1 where it is absent: texts, lists and maps.
#include <set>

#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"
#include "saving/stowbin-hybrid/internal/Temporary.h"

namespace Stowbin::Internal {
namespace {

class TextFormatter final : public Formatter {
 public:
  void Write(Writer& writer, const void* value) const override {
    writer.PutText(*static_cast<const std::string*>(value));
  }
  void Read(Reader& reader, void* value) const override { reader.TakeText(*static_cast<std::string*>(value)); }
  void Clear(void* value) const override { static_cast<std::string*>(value)->clear(); }
};

// Handles vectors and std::array, which has a fixedSize above 0 and cannot be resized. After the
// count come the items, as one block of memory where their formatter allows it and one by one
// otherwise.
class ListFormatter final : public Formatter {
 public:
  explicit ListFormatter(const rt::Type& type)
      : _ops(type.GetContainer()), _item(_ops.element()), _stride(_ops.element().GetSize()) {
    isCollection = true;
  }

  void Write(Writer& writer, const void* list) const override {
    size_t count = _ops.size(list);
    writer.PutCount(count);
    // An empty list has no first item to point at.
    if (count == 0) return;
    const Formatter& item = _item.Get();
    const char* items = ItemsOf(const_cast<void*>(list));
    if (item.isImage) return (void)std::memcpy(writer.Append(count * _stride), items, count * _stride);
    if (TakeNoBytes(writer)) writer.CountItemsWithoutBytes(count);
    for (size_t i = 0; i < count; ++i) item.Write(writer, items + i * _stride);
  }
  void Read(Reader& reader, void* list) const override { Read(reader, list, false); }
  void ReadAsArray(Reader& reader, void* list) const override { Read(reader, list, true); }
  void Clear(void* list) const override {
    // A fixed array keeps its length, so it is cleared item by item.
    if (_ops.fixedSize == 0) return _ops.resize(list, 0);
    for (size_t i = 0; i < _ops.fixedSize; ++i) _item.Get().Clear(_ops.at(list, i));
  }

 private:
  char* ItemsOf(void* list) const { return static_cast<char*>(_ops.at(list, 0)); }
  // Without a reference keeper, engine references take no bytes. Their count then cannot be held
  // against the bytes that are left, so both directions report it through CountItemsWithoutBytes.
  bool TakeNoBytes(const Pass& pass) const { return _item.Get().isEngineReference && !pass.GetReferenceKeeper(); }

  void Read(Reader& reader, void* list, bool asArray) const {
    size_t count = reader.TakeCount();
    // Comes before the length check, so a count of 0 clears a fixed array too, where any other
    // wrong count fails.
    if (count == 0) return Clear(list);
    if (TakeNoBytes(reader)) {
      reader.CountItemsWithoutBytes(count);
    } else {
      // Checks the count before memory is spent on it: 1000 items of 4 bytes need 4000 bytes.
      // Items without a fixed size are taken to need at least one byte each.
      reader.Require(count * std::max<size_t>(_item.Get().fixedSize, 1));
    }
    if (_ops.fixedSize > 0) {
      if (count != _ops.fixedSize) reader.Fail(fmt::format("an array of {} has {} items", _ops.fixedSize, count));
    } else if (_item.Get().takesAnyBytes) {
      // One resize is enough here: the old contents are overwritten as a block, and the bytes for
      // it are known to be there.
      _ops.resize(list, count);
    } else if (!asArray || _ops.size(list) != count) {
      return Refill(reader, list, count);
    }
    ReadInPlace(reader, ItemsOf(list), count);
  }
  void ReadInPlace(Reader& reader, char* items, size_t count) const {
    const Formatter& item = _item.Get();
    // Goes by takesAnyBytes, not by isImage as Write does, since the bytes land in the items
    // unchecked.
    if (item.takesAnyBytes) return (void)std::memcpy(items, reader.Take(count * _stride), count * _stride);
    for (size_t i = 0; i < count; ++i) item.Read(reader, items + i * _stride);
  }
  // The list grows with what has really been read: the count alone, which may be damaged, earns little memory.
  void Refill(Reader& reader, void* list, size_t count) const {
    const Formatter& item = _item.Get();
    // Drops the old items, so nothing of them shows through in the new ones.
    _ops.resize(list, 0);
    size_t done = 0;
    try {
      while (done < count) {
        // Doubles from 16: a count of 100 grows the list to 16, 32, 64 and then 100.
        size_t size = std::min(count, std::max<size_t>(2 * done, 16));
        _ops.resize(list, size);
        // The address is taken anew after each resize, which may have moved the items.
        for (char* items = ItemsOf(list); done < size; ++done) item.Read(reader, items + done * _stride);
      }
    } catch (...) {
      // Cuts off the item that failed and the untouched ones behind it, so the list ends with the
      // last one read whole.
      _ops.resize(list, done);
      throw;
    }
  }

  const rt::ContainerOps& _ops;
  LazyFormatter _item;
  size_t _stride;
};

// Writes the count, then each key followed by its value. Reading builds the map anew; unlike list
// items, old values are not filled in place.
class MapFormatter final : public Formatter {
 public:
  explicit MapFormatter(const rt::Type& type) : _ops(type.GetContainer()), _key(_ops.key()), _value(_ops.element()) {
    isCollection = true;
  }

  void Write(Writer& writer, const void* map) const override {
    size_t count = _ops.size(map);
    writer.PutCount(count);
    // Such keys would take no bytes and could not be told apart when read.
    if (count > 0 && _key.Get().isEngineReference && !writer.GetReferenceKeeper())
      Fail("engine objects can be keys only inside a context");
    bool keysWereMended = false;
    for (size_t i = 0; i < count; ++i) {
      // Compared around the key alone, so that mended text in a value does not set off the costly
      // check at the end.
      size_t mended = writer.GetMendedTexts();
      _key.Get().Write(writer, _ops.keyAt(map, i));
      keysWereMended |= writer.GetMendedTexts() != mended;
      _value.Get().Write(writer, _ops.at(const_cast<void*>(map), i));
    }
    if (keysWereMended) CheckKeysStillDiffer(map);
  }
  void Read(Reader& reader, void* map) const override {
    size_t count = reader.TakeCount();
    reader.Require(count);
    Clear(map);
    for (size_t i = 0; i < count; ++i) {
      // Key and value are read outside the map, so a failure leaves just the entries that were
      // complete.
      Temporary key(_ops.key()), value(_ops.element());
      _key.Get().Read(reader, key.Get());
      _value.Get().Read(reader, value.Get());
      void* place = _ops.insert(map, key.Get());
      // A new key makes the size i + 1. If it is still i, the key was there before: a third entry,
      // with i = 2, that leaves the size at 2 is a repeat.
      if (_ops.size(map) == i) reader.Fail("a dictionary has the same key twice");
      value.MoveTo(place);
    }
  }
  void Clear(void* map) const override { _ops.resize(map, 0); }

 private:
  // Two keys that differ only in their invalid characters would be written alike, and the map could never be read.
  void CheckKeysStillDiffer(const void* map) const {
    std::set<std::vector<uint8_t>> keys;
    for (size_t i = 0; i < _ops.size(map); ++i) {
      std::vector<uint8_t> key;
      // Writes each key by itself, with default options, and compares the bytes. This enters the
      // registry again while the outer call is still in it, so a Use must bear nesting.
      StowbinSerializer::Serialize(_ops.key(), _ops.keyAt(map, i), key);
      if (!keys.insert(std::move(key)).second) Fail("two keys of a dictionary differ only in invalid characters");
    }
  }

  const rt::ContainerOps& _ops;
  LazyFormatter _key;
  LazyFormatter _value;
};

// Has no flag of its own: absence is written as the count -1 where the content's own count would
// stand. That works just for content that starts with a count, which MakeCollectionFormatter
// checks.
class OptionalFormatter final : public Formatter {
 public:
  explicit OptionalFormatter(const rt::Type& type)
      : _ops(type.GetContainer()), _content(FormatterRegistry::Get(_ops.element())) {
    isCollection = _content.isCollection;
  }

  void Write(Writer& writer, const void* value) const override {
    const void* content = _ops.at(const_cast<void*>(value), 0);
    content ? _content.Write(writer, content) : writer.Put(kAbsentCount);
  }
  void Read(Reader& reader, void* value) const override { ReadWith(&Formatter::Read, reader, value); }
  void ReadAsArray(Reader& reader, void* value) const override { ReadWith(&Formatter::ReadAsArray, reader, value); }
  void Clear(void* value) const override { _ops.resize(value, 0); }

 private:
  void ReadWith(void (Formatter::*read)(Reader&, void*) const, Reader& reader, void* value) const {
    // A count that is not the absent one must stay unread here, as the content's formatter takes
    // it itself.
    if (reader.TakeAbsentCount()) return Clear(value);
    // A value that is there already is read in place and, after a failure, keeps what it received.
    // One made here goes back to absent.
    if (void* content = _ops.at(value, 0)) return (_content.*read)(reader, content);
    _ops.resize(value, 1);
    try {
      (_content.*read)(reader, _ops.at(value, 0));
    } catch (...) {
      Clear(value);
      throw;
    }
  }

  const rt::ContainerOps& _ops;
  const Formatter& _content;
};

}  // namespace

// Returns null for a type that does not start with a count, such as an optional number or an
// optional of an optional.
std::unique_ptr<Formatter> MakeCollectionFormatter(const rt::Type& type) {
  switch (type.GetKind()) {
    case rt::Kind::String:
      return std::make_unique<TextFormatter>();
    case rt::Kind::List:
      return std::make_unique<ListFormatter>(type);
    case rt::Kind::Map:
      return std::make_unique<MapFormatter>(type);
    case rt::Kind::Optional: {
      rt::Kind content = type.GetContainer().element().GetKind();
      bool hasCount = content == rt::Kind::String || content == rt::Kind::List || content == rt::Kind::Map;
      return hasCount ? std::make_unique<OptionalFormatter>(type) : nullptr;
    }
    default:
      return nullptr;
  }
}

}  // namespace Stowbin::Internal
