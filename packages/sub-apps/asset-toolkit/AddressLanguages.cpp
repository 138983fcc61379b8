#include "sub-apps/asset-toolkit/AddressLanguages.h"

#include <algorithm>

#include "engine/core/text/Text.h"
#include "foundation/app-starter/AppLanguages.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Nimbo::AssetToolkit {

using SubAppSys::SubAppMan;
using SubAppSys::SubAppManagementData;

std::vector<std::string> AddressLanguages::BuildAddressNames(const std::string& address) {
  if (!address.starts_with('$')) return {address};
  auto in = [&](const std::string& prefix) { return rt::Replace(address, "$", prefix); };
  std::vector<std::string> names{in(ZQV::Sys::GetInfo()->GetLanguage() + "_")};
  if (!SubAppManagementData::NeedBackLanguage()) return names;
  SubAppMan::Data data = SubAppMan::GetData(_appId, false);
  if (!data) return names;
  if (const std::string& language = data->GetBackLanguage(); !language.empty()) {
    names.push_back(in(language + "_"));
    return names;
  }
  if (!_supportLanguages) _supportLanguages = GetSupportLanguages();
  if (!_supportLanguages) return names;
  if (!_supportLanguages->empty()) {
    _isBackSeeking = true;
    for (const std::string& language : *_supportLanguages) names.push_back(in(language + "_"));
  } else if (!_backLanguage.empty()) {
    names.push_back(in(_backLanguage));
  }
  return names;
}

std::optional<std::vector<std::string>> AddressLanguages::GetSupportLanguages() {
  if (CatalogKit::GetCatalogDic().empty()) return {};
  std::vector<std::string> languages;
  for (const auto& [appId, catalogs] : CatalogKit::GetCatalogDic()) {
    auto main = std::ranges::find(catalogs, "main", [](const auto& catalog) { return catalog->GetLocatorId(); });
    if (main != catalogs.end())
      languages.insert(languages.end(), (*main)->GetLanguages().begin(), (*main)->GetLanguages().end());
  }
  const std::string current = ZQV::Sys::GetInfo()->GetLanguage();
  auto own = std::ranges::find_if(languages, [&](const std::string& each) { return each.starts_with(current); });
  if (own != languages.end()) languages.erase(own);
  if (auto english = std::ranges::find(languages, "en"); english != languages.end()) std::swap(*english, languages[0]);
  return languages;
}

void AddressLanguages::SetRollbackLanguage(const std::string& abPath, const std::string& address) {
  if (!_isBackSeeking || !_backLanguage.empty() || !abPath.starts_with('$')) return;
  std::vector<std::string> prefixes = AppStarter::AppLanguages::ToList(true, "_");
  auto prefix = std::ranges::find_if(prefixes, [&](const std::string& each) { return address.starts_with(each); });
  if (prefix == prefixes.end() || *prefix == ZQV::Sys::GetInfo()->GetLanguage() + "_") return;
  _isBackSeeking = false;
  _supportLanguages.emplace();
  _backLanguage = *prefix;
  if (SubAppMan::Data data = SubAppMan::GetData(_appId, false))
    data->SetBackLanguage(prefix->substr(0, prefix->size() - 1));
}

}  // namespace Kestrum::Nimbo::AssetToolkit
