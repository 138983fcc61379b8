#pragma once
#include <string_view>
#include <vector>

#include "engine/core/Type.h"

namespace rt {

// How a value lies in authored content.
enum class Storage : uint8_t {
  None,
  Plain,  // copied as it is: no reference and no run-time state inside
  Record,
  List,
  Optional,
  Map,
  Reference,  // to an engine object
  Owned,      // an object that belongs to the field
};

struct AuthoredField {
  const Member* member;
  const Type* type;
  Storage storage;
  bool byReference;
  uint8_t filler[6] = {};  // What lay here before could pass for a pointer into a game's code.
};
static_assert(sizeof(AuthoredField) == 24);

// The authored fields of a class or record, those of its bases first. Worked out once for each type.
class AuthoredLayout : public TypeNote {
 public:
  struct Part {
    const Type* owner;  // the class that declares them
    std::vector<AuthoredField> fields;
  };
  struct Found {
    const Type* owner = nullptr;
    const AuthoredField* field = nullptr;
  };

  static const AuthoredLayout& Of(const Type& type);
  static Storage StorageOf(const Type& type, bool byReference, bool isMarked = false);

  const std::vector<Part>& GetParts() const { return _parts; }
  // By name or former name.
  Found Find(std::string_view name) const;
  bool IsEmpty() const { return _isComplete && _parts.empty(); }
  bool IsPlain() const { return _isPlain; }
  // There are objects inside that must be present after loading.
  bool HasOwned() const { return _hasOwned; }

  // Clears the references to destroyed objects in all described fields, and the listeners of the object's own events.
  // Whoever is destroyed needs them no more, and two that refer to each other would keep each other in memory for ever.
  static void DropDeadReferences(Object& object, int depth = 10);

 private:
  void Add(const Type& type);
  static bool MayRefer(const Type& type);
  static void DropDead(const Type& type, void* value, int depth);
  std::vector<Part> _parts;
  std::vector<std::pair<const Type*, const Member*>> _references;  // fields with references somewhere inside
  bool _isComplete = false;  // false while a type that contains itself is being looked at
  bool _isPlain = false;
  bool _hasOwned = false;
};

}  // namespace rt
