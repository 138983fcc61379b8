#include "services-2d/util/ChangeType.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Format.h"
#include "engine/text/DateTime.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::App::Util {
namespace {

bool IsDateTime(const rt::Type& type) { return &type == &rt::TypeOf<rt::DateTime>(); }

}  // namespace

bool IsConvertible(const rt::Type& type) {
  return type.GetKind() <= rt::Kind::String || IsDateTime(type) || &type == &rt::TypeOf<rt::Decimal>();
}

rt::Box ChangeType(const rt::Box& value, const rt::Type& type) {
  const rt::Type* from = value.GetType();
  if (from == &type) return value;
  if (from && type.GetKind() == rt::Kind::String) return value.ToString();
  if (IsDateTime(type)) return rt::DateTime::Parse(value.Get<std::string>(), true);
  if (!from || IsDateTime(*from) || !IsConvertible(type)) throw rt::InvalidCastException(CannotConvert(value, type));
  return rt::New<Brio::KSJsonObject>(value)->To(type);
}

const rt::Type& BoxedType(const rt::Type& type) {
  const bool holds = type.GetKind() == rt::Kind::Ref || type.GetKind() == rt::Kind::Optional;
  return holds ? type.GetContainer().element() : type;
}

std::string CannotConvert(const rt::Box& value, const rt::Type& type) {
  return rt::Format(R"(This value "{0}" cannot be converted to the type "{1}")", value, type.GetName());
}

}  // namespace Kestrum::App::Util
