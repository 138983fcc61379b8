#pragma once
#include <string>

namespace Kestrum::Modules::SubAppSys::Utils {

// Tells whether a module that the host has put into a folder can be played in a language.
class ProductUtil {
 public:
  // Returns the name of the folder that holds a module's content in a language.
  static std::string GetLanguageRootPath(const std::string& code);
  static bool IsAudioExist(const std::string& path, const std::string& language);
  // Whether the folder has a catalog and the language's content.
  static bool SubValid(const std::string& path, const std::string& language);
};

}  // namespace Kestrum::Modules::SubAppSys::Utils
