#pragma once
#include <string>
#include <string_view>

class StringExtensions {
 public:
  // Returns the digest of the text's bytes as 32 hexadecimal digits.
  static std::string ToMD5(std::string_view text, bool upperCase = false);
  // Returns the address under which a web request reads the file.
  static std::string ToUWRUrl(std::string_view filePath);
};
