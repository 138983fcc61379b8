#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "engine/crypto/Hash.h"

namespace ZQV::Impl::DL {

// Computes the checksum of bytes that arrive piece by piece. One thread at a time.
class IChecksumVerifier : public rt::Interface {
 public:
  RT_INTERFACE(IChecksumVerifier)
  virtual void Write(std::span<const uint8_t> bytes) = 0;
  // Returns the checksum in lower-case hexadecimal digits.
  virtual std::string GetResult() = 0;
};

// Verifiers by the name of their type, in any letter case.
class ChecksumVerifierFactory {
 public:
  using Maker = rt::Delegate<rt::Ref<IChecksumVerifier>()>;
  // Without `overwrite` the first one of a name stays, and the second is reported.
  static void Register(const std::string& name, Maker maker, bool overwrite = false);
  // Makes the verifier registered under the name, in any letter case. Returns null for a blank or unknown name.
  static rt::Ref<IChecksumVerifier> Create(const std::string& name);
  static void CleanUp();
};

// Whether a file that was wanted with this type and checksum may have this result. Without a type everything fits.
bool MatchesChecksum(const std::string& type, const std::optional<std::string>& expected,
                     const std::optional<std::string>& result);

// They start over once their result was taken.
class HashVerifier : public rt::Object, public IChecksumVerifier {
  RT_LOCAL_OBJECT(HashVerifier, IChecksumVerifier)
  explicit HashVerifier(rt::HashKind kind) : _hash(kind) {}
  void Write(std::span<const uint8_t> bytes) override { _hash.Add({bytes.data(), bytes.size()}); }
  std::string GetResult() override { return rt::ToHex(_hash.Finish()); }

 private:
  rt::Hash _hash;
};

class ChecksumVerifierMD5 : public HashVerifier {
  RT_LOCAL_OBJECT(ChecksumVerifierMD5, HashVerifier)
  ChecksumVerifierMD5() : HashVerifier(rt::HashKind::Md5) {}
};

class ChecksumVerifierSHA1 : public HashVerifier {
  RT_LOCAL_OBJECT(ChecksumVerifierSHA1, HashVerifier)
  ChecksumVerifierSHA1() : HashVerifier(rt::HashKind::Sha1) {}
};

// CRC-32/MPEG-2, written without leading zeros. It goes on after its result was taken.
class ChecksumVerifierCRC32 : public rt::Object, public IChecksumVerifier {
  RT_LOCAL_OBJECT(ChecksumVerifierCRC32, IChecksumVerifier)
  void Write(std::span<const uint8_t> bytes) override { _crc = rt::Crc32Mpeg2({bytes.data(), bytes.size()}, _crc); }
  std::string GetResult() override;

 private:
  uint32_t _crc = rt::Crc32Mpeg2({});
};

}  // namespace ZQV::Impl::DL
