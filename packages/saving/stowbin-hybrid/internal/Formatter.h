#pragma once
#include <memory>

#include "saving/stowbin-hybrid/Marks.h"
#include "saving/stowbin-hybrid/internal/Wire.h"

namespace Stowbin::Internal {

// What every formatter is to the registry that owns it.
class FormatterBase {
 public:
  virtual ~FormatterBase() = default;
};

// Writes and reads the variables of one type. It is worked out from the type's description and never changes.
class Formatter : public FormatterBase {
 public:
  virtual void Write(Writer& writer, const void* value) const = 0;
  virtual void Read(Reader& reader, void* value) const = 0;
  // Makes it zero, empty or absent.
  virtual void Clear(void* value) const = 0;
  // Reads a collection as an array, whose items are filled in place where their count is right.
  virtual void ReadAsArray(Reader& reader, void* value) const { Read(reader, value); }

  // How many bytes each value takes; 0 where that varies.
  size_t fixedSize = 0;
  // This is the alignment of such a value within a raw struct.
  size_t alignment = 1;
  // The bytes are the value's memory as it is.
  bool isImage = false;
  // And any bytes make a valid value.
  bool takesAnyBytes = false;
  bool isCollection = false;
  bool isEngineReference = false;
};

// Writes and reads the objects of a class or a union, absent ones too.
class ClassFormatter : public FormatterBase {
 public:
  virtual void WriteObject(Writer& writer, rt::Object* object) const = 0;
  // Returns `existing` filled in, a new object where that is null, or none where the data says so.
  virtual rt::Ref<rt::Object> ReadObject(Reader& reader, rt::Object* existing) const = 0;
  // The same, but an object that stands for a collection is read as an array.
  virtual rt::Ref<rt::Object> ReadObjectAsArray(Reader& reader, rt::Object* existing) const {
    return ReadObject(reader, existing);
  }
};

// Each of these returns null for a type that is not of its kind.
std::unique_ptr<Formatter> MakeRawFormatter(const rt::Type& type);
std::unique_ptr<Formatter> MakeCollectionFormatter(const rt::Type& type);
std::unique_ptr<Formatter> MakeValueRecordFormatter(const rt::Type& type);
std::unique_ptr<Formatter> MakeReferenceFormatter(const rt::Type& type);
std::unique_ptr<Formatter> MakeBoxFormatter(const rt::Type& type);
std::unique_ptr<ClassFormatter> MakeRecordFormatter(const rt::Type& type);

[[noreturn]] void FailWithoutForm(const rt::Type& type);

// Whether the class itself carries the mark; those of its bases do not count.
bool HasOwnMark(const rt::Type& type, const rt::Tag& tag);
// The number that a mark has for its text. StowbinSerializationException for any other text, or one above `max`.
int NumberOfMark(const rt::Type& type, std::string_view text, int max);

}  // namespace Stowbin::Internal
