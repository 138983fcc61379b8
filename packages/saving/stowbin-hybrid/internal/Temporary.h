#pragma once
#include <cstddef>
#include <new>

#include "engine/core/Type.h"

namespace Stowbin::Internal {

// A variable of a type that is known by its description. Unlike an rt::Box it keeps references and optional values as
// they are, and small records on the stack.
class Temporary {
 public:
  // Starts as a copy of `value`, or as the type is made without arguments.
  explicit Temporary(const rt::Type& type, const void* value = nullptr) : _type(type) {
    if (type.GetSize() + type.GetAlignment() > sizeof _inline)
      _heap = std::make_unique<std::byte[]>(type.GetSize() + type.GetAlignment());
    size_t room = type.GetSize() + type.GetAlignment();
    _value = _heap ? _heap.get() : _inline;
    std::align(type.GetAlignment(), type.GetSize(), _value, room);
    value ? type.GetOps().copy(_value, value) : type.GetOps().construct(_value);
  }
  ~Temporary() { _type.GetOps().destroy(_value); }
  Temporary(const Temporary&) = delete;

  void* Get() const { return _value; }
  void MoveTo(void* variable) {
    _type.GetOps().destroy(variable);
    _type.GetOps().move(variable, _value);
  }

 private:
  const rt::Type& _type;
  void* _value;
  std::unique_ptr<std::byte[]> _heap;
  std::byte _inline[128];
};

}  // namespace Stowbin::Internal
