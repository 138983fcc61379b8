#pragma once
#include <optional>
#include <string>
#include <vector>

namespace Kestrum::Nimbo::AssetToolkit {

// An address that begins with "$" names an asset in the language of the device: "$hello.ogg" is "en_hello.ogg". On the
// channel whose apps may lack that language another one that the app offers takes its place.
class AddressLanguages {
 public:
  explicit AddressLanguages(std::string appId) : _appId(std::move(appId)) {}

  // What to look for, in this order.
  std::vector<std::string> BuildAddressNames(const std::string& address);
  // The address that led to the asset: its language stands in from now on.
  void SetRollbackLanguage(const std::string& abPath, const std::string& address);
  // It tries other languages, and has not found the one to use. Failures are no news then.
  bool IsBackSeeking() const { return _isBackSeeking; }

 private:
  static std::optional<std::vector<std::string>> GetSupportLanguages();
  const std::string _appId;
  bool _isBackSeeking = false;
  std::string _backLanguage;                                  // "en_"
  std::optional<std::vector<std::string>> _supportLanguages;  // empty once one has been found
};

}  // namespace Kestrum::Nimbo::AssetToolkit
