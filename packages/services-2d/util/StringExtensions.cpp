/*
 * Hashes texts with MD5 and turns file paths into web request addresses, leaving the path rules to
 * the package reader's helper.
 */
#include "services-2d/util/StringExtensions.h"

#include "engine/crypto/Hash.h"
#include "foundation/union/package-reader/PathHelper.h"

std::string StringExtensions::ToMD5(std::string_view text, bool upperCase) {
  return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, text), upperCase);
}

std::string StringExtensions::ToUWRUrl(std::string_view filePath) {
  return Kestrum::Zaziv::PackageReader::PathHelper::ToWebRequestUrl(filePath);
}
