/*
 * Keeps the table from which checksum verifiers are made by type name, and decides whether a
 * computed checksum satisfies the expected one. Register and Create both lower the name before
 * they touch the table, so "MD5" and "md5" share one entry. CleanUp is tied to the end of the
 * process; after it a name is unknown until it is registered again.
 */
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

#include <map>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace ZQV::Impl::DL {

RT_CLASS(IChecksumVerifier);

static std::map<std::string, ChecksumVerifierFactory::Maker> _funcs;

void ChecksumVerifierFactory::Register(const std::string& name, Maker maker, bool overwrite) {
  if (rt::IsBlank(name)) throw rt::ArgumentNullException("name");
  std::string key = rt::ToLower(name);
  if (!overwrite && _funcs.contains(key)) return rt::LogError("已经有相同type的ChecksumVerifier");
  _funcs[key] = std::move(maker);
}

rt::Ref<IChecksumVerifier> ChecksumVerifierFactory::Create(const std::string& name) {
  auto found = _funcs.find(rt::ToLower(name));
  return found == _funcs.end() ? nullptr : found->second();
}

void ChecksumVerifierFactory::CleanUp() { _funcs.clear(); }

bool MatchesChecksum(const std::string& type, const std::optional<std::string>& expected,
                     const std::optional<std::string>& result) {
  if (rt::IsBlank(type)) return true;
  // A checksum present on one side only is a mismatch; with both missing the file passes.
  if (!expected || !result) return !expected && !result;
  return rt::EqualsIgnoringCase(*expected, *result);
}

std::string ChecksumVerifierCRC32::GetResult() { return rt::ToText(_crc, "x"); }

static const rt::StateReset reset(rt::Until::ProcessEnds, &ChecksumVerifierFactory::CleanUp);

}  // namespace ZQV::Impl::DL
