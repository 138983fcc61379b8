// Values of a fixed size: numbers, moments, and structs of only such.
#include <map>

#include "engine/text/DateTime.h"
#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"

namespace Stowbin::Internal {
namespace {

// The next multiple of `alignment`, which must not be 0: 5 with 4 gives 8 / 4 * 4 = 8, and 8 stays
// 8.
size_t RoundUp(size_t size, size_t alignment) { return (size + alignment - 1) / alignment * alignment; }

class NumberFormatter : public Formatter {
 public:
  explicit NumberFormatter(size_t size) {
    fixedSize = alignment = size;
    isImage = takesAnyBytes = true;
  }
  void Write(Writer& writer, const void* value) const override {
    std::memcpy(writer.Append(fixedSize), value, fixedSize);
  }
  void Read(Reader& reader, void* value) const override { std::memcpy(value, reader.Take(fixedSize), fixedSize); }
  void Clear(void* value) const override { std::memset(value, 0, fixedSize); }
};

class BoolFormatter final : public NumberFormatter {
 public:
  // A bool is still written as its memory, but a byte other than 0 or 1 must not be copied into
  // one. Read therefore turns each nonzero byte into true, and a struct that holds a bool is read
  // field by field.
  BoolFormatter() : NumberFormatter(1) { takesAnyBytes = false; }
  void Read(Reader& reader, void* value) const override { *static_cast<bool*>(value) = reader.Take<uint8_t>() != 0; }
};

// The ticks, with the kind in the two highest bits.
class DateTimeFormatter final : public Formatter {
 public:
  // isImage stays false, so a struct with such a field is written field by field too.
  DateTimeFormatter() { fixedSize = alignment = sizeof(uint64_t); }
  void Write(Writer& writer, const void* value) const override {
    const auto& moment = *static_cast<const rt::DateTime*>(value);
    // The shift binds tighter than the `|`: 5 ticks of kind 1 become 2^62 + 5.
    writer.Put(uint64_t(moment.GetTicks()) | uint64_t(moment.GetKind()) << kTickBits);
  }
  void Read(Reader& reader, void* value) const override {
    auto bits = reader.Take<uint64_t>();
    // Two bits can hold more than the kinds there are; a value above Local is read as Local.
    auto kind = std::min(rt::DateTimeKind(bits >> kTickBits), rt::DateTimeKind::Local);
    try {
      *static_cast<rt::DateTime*>(value) = rt::DateTime(int64_t(bits & ((uint64_t(1) << kTickBits) - 1)), kind);
    } catch (const rt::ArgumentOutOfRangeException& error) {
      // Ticks out of range are a fault of the data, so they are reported through the reader.
      reader.Fail(error.GetMessage());
    }
  }
  void Clear(void* value) const override { *static_cast<rt::DateTime*>(value) = {}; }

 private:
  static constexpr int kTickBits = 62;
};

// Its fields at their natural alignment, with zeros between and behind them.
class RawStructFormatter final : public Formatter {
 public:
  // Null where a field is not raw, or where the described fields do not make up the struct: the rest would be lost.
  static std::unique_ptr<Formatter> Make(const rt::Type& type) {
    auto formatter = std::make_unique<RawStructFormatter>();
    std::map<size_t, const rt::Type*> fields;  // by their offsets, which is the order of their declarations
    for (const rt::Member& member : type.GetOwnMembers()) {
      if (member.kind == rt::MemberKind::Field) fields[member.offset] = &member.GetType();
    }
    size_t end = 0;
    for (auto [offset, field] : fields) {
      // Each field must begin where natural alignment puts it after the one before. With an int32
      // at 0, an int64 is expected at RoundUp(4, 8) = 8; if it lies at 16, something undescribed
      // lies between and the struct is refused.
      if (offset != RoundUp(end, field->GetAlignment()) || !formatter->Add(*field, offset)) return nullptr;
      end = offset + field->GetSize();
    }
    // The same test for the end: an int64 and an int8 end at 9, which rounds up to 16, and the
    // struct must have just that size. One without fields is refused as well.
    if (end == 0 || RoundUp(end, type.GetAlignment()) != type.GetSize()) return nullptr;
    formatter->Complete(type);
    return formatter;
  }

  void Write(Writer& writer, const void* value) const override {
    if (isImage) return (void)std::memcpy(writer.Append(fixedSize), value, fixedSize);
    for (const Field& field : _fields) {
      field.formatter->Write(writer, static_cast<const char*>(value) + field.offset);
      std::memset(writer.Append(field.padding), 0, field.padding);
    }
  }
  void Read(Reader& reader, void* value) const override {
    if (takesAnyBytes) return (void)std::memcpy(value, reader.Take(fixedSize), fixedSize);
    // Fields and paddings together take exactly fixedSize bytes, so the whole is asked for before
    // the first field changes.
    reader.Require(fixedSize);
    for (const Field& field : _fields) {
      field.formatter->Read(reader, static_cast<char*>(value) + field.offset);
      reader.Take(field.padding);
    }
  }
  void Clear(void* value) const override {
    for (const Field& field : _fields) field.formatter->Clear(static_cast<char*>(value) + field.offset);
  }

 private:
  struct Field {
    const Formatter* formatter;
    // The place in memory. The place in the data follows from the sizes and paddings of the fields
    // before it.
    size_t offset;
    size_t padding = 0;  // behind it
  };

  bool Add(const rt::Type& type, size_t offset) {
    const rt::ContainerOps& array = type.GetContainer();
    // A fixed array is added item by item: three int32 at offset 8 become fields at 8, 12 and 16.
    // For other types the count is 0 and the loop does not run.
    for (size_t i = 0; i < array.fixedSize; ++i) {
      if (!Add(array.element(), offset + i * array.element().GetSize())) return false;
    }
    if (array.fixedSize > 0) return true;
    const Formatter& formatter = FormatterRegistry::Get(type);
    // A size of 0 means that the form varies in length or does not exist, so the whole struct is
    // not raw.
    if (formatter.fixedSize == 0) return false;
    PadTo(formatter.alignment);
    _fields.push_back({&formatter, offset});
    fixedSize += formatter.fixedSize;
    alignment = std::max(alignment, formatter.alignment);
    return true;
  }
  void PadTo(size_t boundary) {
    size_t padding = RoundUp(fixedSize, boundary) - fixedSize;
    // Padding belongs to the field before it: an int8 followed by an int32 gets 3 bytes. Before
    // the first field fixedSize is 0, so none is needed and back() is not called on an empty list.
    if (padding > 0) _fields.back().padding += padding;
    fixedSize += padding;
  }
  void Complete(const rt::Type& type) {
    PadTo(alignment);
    // Copying as one piece needs data and memory of the same size, and no padding, since the
    // memory between fields may hold anything while the data has zeros there. An int8 with an
    // int32 takes 8 bytes in both, yet its 3 bytes of padding rule the copy out.
    isImage = takesAnyBytes = fixedSize == type.GetSize();
    for (const Field& field : _fields) {
      isImage = isImage && field.formatter->isImage && field.padding == 0;
      takesAnyBytes = takesAnyBytes && field.formatter->takesAnyBytes && field.padding == 0;
    }
  }

  std::vector<Field> _fields;
};

}  // namespace

std::unique_ptr<Formatter> MakeRawFormatter(const rt::Type& type) {
  // Asked first, so that a bool never gets the plain number's Read.
  if (type.GetKind() == rt::Kind::Bool) return std::make_unique<BoolFormatter>();
  if (type.IsNumber() || type.GetKind() == rt::Kind::Enum) return std::make_unique<NumberFormatter>(type.GetSize());
  // Asked before the records, so that a DateTime is not taken apart into its fields.
  if (&type == &rt::DateTime::StaticType()) return std::make_unique<DateTimeFormatter>();
  return type.GetKind() == rt::Kind::Record ? RawStructFormatter::Make(type) : nullptr;
}

}  // namespace Stowbin::Internal
