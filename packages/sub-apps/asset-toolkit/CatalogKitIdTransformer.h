#pragma once
#include <string>

namespace Kestrum::Nimbo::AssetToolkit {

// Catalogs name files by their place in the app's folders: "/hall.bundle". This finds them on disk.
class CatalogKitIdTransformer {
 public:
  // The folder of Indonesian content may be called "in".
  static constexpr const char* ID_STR = "#lang_id";
  static constexpr const char* IN_STR = "#lang_in";

  // The file's full path. What doesn't begin with "/", and what isn't found, comes back as it is.
  static std::string Transform(const std::string& appId, const std::string& srcPath);
};

}  // namespace Kestrum::Nimbo::AssetToolkit
