#pragma once
#include "services-2d/host-bridge/OpenProtocol.h"

// The usual ways to call a route and read its data. Each gives none, or false, when the route fails.
namespace Kestrum::Modules::Native {

using Arguments = OpenProtocol::Arguments;

inline rt::Box OrNone(const Arguments& arguments) { return arguments.empty() ? rt::Box() : rt::Box(arguments); }

inline rt::Ref<Brio::KSJsonObject> Ask(const std::string& route, const Arguments& arguments = {}) {
  return OpenProtocol::Invoke(route, OrNone(arguments)).data;
}

// Gives none for a success without data too.
inline rt::Ref<Brio::KSJsonObject> AskValue(const std::string& route, const Arguments& arguments = {}) {
  auto data = Ask(route, arguments);
  return !data || data->GetRaw().IsEmpty() || data->GetRaw() == rt::Box("") ? nullptr : data;
}

// A flag is a word or a number, and of the numbers 0 arrives as a text.
inline bool ReadFlag(const Brio::KSJsonObject& data) { return data.GetRaw() != rt::Box("0") && data.AsBool(); }

inline bool AskFlag(const std::string& route, const Arguments& arguments = {}) {
  auto data = AskValue(route, arguments);
  return data && ReadFlag(*data);
}

// A JSON text loses its quotes, and null gives none. All else comes as the host wrote it: "1.10" does not become "1.1".
std::optional<std::string> AskText(const std::string& route, const Arguments& arguments = {});

}  // namespace Kestrum::Modules::Native
