#pragma once
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

namespace Kestrum::DownLoad::Default {

using ::ZQV::Impl::DL::ChecksumVerifierCRC32;
using ::ZQV::Impl::DL::ChecksumVerifierMD5;
using ::ZQV::Impl::DL::ChecksumVerifierSHA1;
using ::ZQV::Impl::DL::IChecksumVerifier;

// The classes of verifiers by the name of their type, in any letter case.
class ChecksumVerifyRegistry {
 public:
  // Throws for a blank name, for a second class of one name without `overwrite`, and for a class that is no verifier or
  // cannot be made without arguments.
  static void Register(const std::string& type, const rt::Type& verifierType, bool overwrite = false);
  // Makes a new verifier. Returns null for a blank or unknown name.
  static rt::Ref<IChecksumVerifier> GetVerifier(const std::string& type);
  static void Purge();
};

}  // namespace Kestrum::DownLoad::Default
