#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Object.h"
#include "engine/math/Vector.h"

namespace Kestrum::Brio {
class KSJsonObject;
}

namespace Kestrum::Zaziv {

// Hosts answer with a JSON text as it is, with one inside a JSON string, or with its quotes escaped by hand. These are
// the texts to try, the likeliest first.
std::vector<std::string> UnwrapHostJson(const std::string& answer);
std::string TrimQuotes(std::string_view text);
// Takes all that is JSON, which KSJson's own reader does not, and throws a FormatException for anything else.
rt::Ref<Brio::KSJsonObject> ReadHostJson(const std::string& json);
// From the whole numbers "screenWidth" and "screenHeight"; none when one is missing. A text that is no JSON object is
// an error.
std::optional<rt::Vector2Int> ReadScreenSize(const std::string& json);
// Whether the text names a callback of the host whose payload holds data of the account.
bool NamesAccountCallback(std::string_view text);
// For logs: the child's id, the headers and parameters of requests and the payloads of account callbacks give way to
// "***", also in JSON within JSON.
std::string HideSecrets(std::string_view text);
// The id that names the child's folder. From now on it is hidden in paths too.
void SetSecretFolder(const std::string& name);

}  // namespace Kestrum::Zaziv
