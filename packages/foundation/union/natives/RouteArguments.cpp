#include "foundation/union/natives/RouteArguments.h"

#include "engine/text/Json.h"

namespace Kestrum::Zaziv::Natives {

rt::OrderedMap<std::string, std::string> RouteArguments::ToTexts() const {
  rt::OrderedMap<std::string, std::string> texts;
  for (auto& [name, value] : _record) texts[name] = value.ToString();
  return texts;
}

std::string RouteArguments::ToJson() const { return _isRecord ? rt::ToJson(_record) : rt::ToJson(_value); }

std::string RouteArguments::ToTextJson() const { return _isRecord ? rt::ToJson(ToTexts()) : rt::ToJson(_value); }

}  // namespace Kestrum::Zaziv::Natives
