#include "engine/core/Box.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace rt {

static std::align_val_t AlignmentOf(const Type& type) {
  return std::align_val_t(std::max(type.GetAlignment(), alignof(std::max_align_t)));
}
static const Type& ObjectRef() { return TypeOf<Ref<Object>>(); }

// Numbers are most of what is boxed, and need no functions of their own.
static bool IsNumber(const Type& type) { return type.GetKind() <= Kind::Double; }
static void CopyNumber(const Type& type, void* to, const void* from) {
  switch (type.GetSize()) {
    case 1: std::memcpy(to, from, 1); break;
    case 2: std::memcpy(to, from, 2); break;
    case 4: std::memcpy(to, from, 4); break;
    default: std::memcpy(to, from, 8);
  }
}

template <class F>
void Box::Hold(const Type& type, F make) {
  const bool fits = FitsInline(type);
  void* place = fits ? _inline : _heap = ::operator new(type.GetSize(), AlignmentOf(type));
  try {
    make(place);
  } catch (...) {
    if (!fits) ::operator delete(place, AlignmentOf(type));
    throw;
  }
  _type = &type;
  if (type.IsUnloadable()) ++type._boxed;
}

void Box::Construct(const Type& type, void* value, bool copy) {
  if (IsNumber(type)) {
    CopyNumber(type, _inline, value);
    _type = &type;
    return;
  }
  switch (type.GetKind()) {
    case Kind::Ref:
    case Kind::WeakRef: {
      Ref<Object> object = type.GetContainer().get(value);
      if (object.IsNull()) return;
      ::new (static_cast<void*>(_inline)) Ref<Object>(std::move(object));
      _type = &ObjectRef();
      return;
    }
    case Kind::Optional:
      if (void* inner = type.GetContainer().at(value, 0)) Construct(type.GetContainer().element(), inner, copy);
      return;
    case Kind::Box: {
      const Box& other = *static_cast<const Box*>(value);
      if (other._type) Construct(*other._type, const_cast<void*>(other.GetData()), true);
      return;
    }
    default: break;
  }
  Hold(type, [&](void* place) {
    if (!copy && type.GetOps().move) type.GetOps().move(place, value);
    else if (type.GetOps().copy) type.GetOps().copy(place, value);
    else throw NotSupportedException("a value of " + std::string(type.GetFullName()) + " cannot be copied");
  });
}

Box Box::Of(const Type& type) {
  const ValueOps& ops = type.GetOps();
  if (!ops.construct || !ops.copy)
    throw NotSupportedException("cannot make a " + std::string(type.GetFullName()) + " without arguments");
  // References and the like lie in a box as what they hold.
  if (type.GetKind() == Kind::Ref || type.GetKind() == Kind::WeakRef || type.GetKind() == Kind::Optional ||
      type.GetKind() == Kind::Box)
    return {};
  Box box;
  box.Hold(type, ops.construct);
  return box;
}

Box::Box(const Box& other) {
  if (other._type) Construct(*other._type, const_cast<void*>(other.GetData()), true);
}

Box::Box(Box&& other) noexcept {
  if (!other._type) return;
  _type = std::exchange(other._type, nullptr);
  if (IsNumber(*_type)) {
    CopyNumber(*_type, _inline, other._inline);
  } else if (FitsInline(*_type)) {
    _type->GetOps().move(_inline, other._inline);
    _type->GetOps().destroy(other._inline);
  } else {
    _heap = other._heap;
  }
}

Box& Box::operator=(Box other) noexcept {
  // It dies last: what it held may come back to this box.
  [[maybe_unused]] const Box old = std::move(*this);
  ::new (static_cast<void*>(this)) Box(std::move(other));
  return *this;
}

void Box::Clear() {
  if (!_type) return;
  const Type* type = std::exchange(_type, nullptr);
  if (IsNumber(*type)) return;
  bool fits = FitsInline(*type);
  void* place = fits ? _inline : _heap;
  type->GetOps().destroy(place);
  if (!fits) ::operator delete(place, AlignmentOf(*type));
  if (type->IsUnloadable()) --type->_boxed;
}

const Type* Box::GetType() const {
  const Object* object = GetObject();
  return object ? &object->GetType() : _type;
}

Object* Box::GetObject() const {
  return _type == &ObjectRef() ? reinterpret_cast<const Ref<Object>*>(_inline)->GetObject() : nullptr;
}

bool Box::operator==(const Box& other) const {
  if (_type != other._type) return false;
  return !_type || (_type->GetOps().equals && _type->GetOps().equals(GetData(), other.GetData()));
}

// Returns "(1, 2.5)" for a record that consists of numbers, such as a vector, and "" for any other.
static std::string NumbersText(const Type& type, const void* record) {
  std::string text;
  for (const Member& member : type.GetOwnMembers()) {
    if (member.kind != MemberKind::Field || !member.GetType().IsNumber()) return {};
    text += (text.empty() ? "(" : ", ") + member.Get(record).ToString();
  }
  return text.empty() ? text : text + ")";
}

std::string Box::ToString() const {
  if (!_type) return {};
  if (const Object* object = GetObject()) return object->ToString();
  const void* value = GetData();
  switch (_type->GetKind()) {
    case Kind::Bool: return *static_cast<const bool*>(value) ? "True" : "False";
    case Kind::Char: return ToUtf8({static_cast<const char16_t*>(value), 1});
    case Kind::String: return *static_cast<const std::string*>(value);
    case Kind::Enum: return EnumText(*_type, value);
    default: break;
  }
  if (_type->IsNumber()) return FormatNumber(*_type, value, {});
  if (_type->GetOps().text) return _type->GetOps().text(value, {});
  std::string numbers = _type->GetKind() == Kind::Record ? NumbersText(*_type, value) : "";
  return numbers.empty() ? std::string(_type->GetFullName()) : numbers;
}

void Box::ThrowCast(const Type& wanted) const {
  const Type* own = GetType();
  const Type& target = wanted.GetKind() == Kind::Ref ? wanted.GetContainer().element() : wanted;
  throw InvalidCastException("cannot cast " + std::string(own ? own->GetFullName() : "none") + " to " +
                             std::string(target.GetFullName()));
}

}  // namespace rt
