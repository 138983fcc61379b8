#pragma once
#include "services-2d/host-bridge/OpenProtocol.h"

// The usual ways to call a route and read its data. Each gives none, or false, when the route fails.
namespace Kestrum::Modules::Native {

using Arguments = OpenProtocol::Arguments;

inline rt::Ref<Brio::KSJsonObject> Ask(const std::string& route, const Arguments& arguments = {}) {
  return OpenProtocol::Invoke(route, arguments.empty() ? rt::Box() : rt::Box(arguments)).data;
}

// Gives none for a success without data too.
inline rt::Ref<Brio::KSJsonObject> AskValue(const std::string& route, const Arguments& arguments = {}) {
  auto data = Ask(route, arguments);
  return !data || data->GetRaw().IsEmpty() || data->GetRaw() == rt::Box("") ? nullptr : data;
}

inline bool AskFlag(const std::string& route, const Arguments& arguments = {}) {
  auto data = AskValue(route, arguments);
  return data && data->AsBool();
}

// Objects and lists come as their JSON text.
inline std::optional<std::string> AskText(const std::string& route, const Arguments& arguments = {}) {
  auto data = Ask(route, arguments);
  if (!data) return std::nullopt;
  return data->IsList() ? data->ToString() : data->AsString();
}

}  // namespace Kestrum::Modules::Native
