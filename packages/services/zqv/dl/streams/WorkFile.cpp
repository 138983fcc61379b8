#include "services/zqv/dl/streams/WorkFile.h"

#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "services/zqv/dl/streams/MultiFileStream.h"

namespace ZQV::Impl::DL::WorkFile {

std::string Choose(const std::string& destPath, int parts) {
  if (MultiFileStream::ReadHead(destPath)) return destPath;
  std::string beside = destPath + ".zdl-next";
  bool isTaken = rt::File::Exists(destPath) || MultiFileStream::Exists(beside);
  for (int part = 0; part < parts; ++part) isTaken |= rt::File::Exists(destPath + "." + std::to_string(part));
  return isTaken ? beside : destPath;
}

bool IsInPlace(const std::string& destPath, const DownloadOptions& options, IChecksumVerifier& verifier) {
  auto file = rt::File::OpenRead(destPath);
  std::vector<uint8_t> buffer(1 << 17);
  while (size_t count = file->Read(buffer)) verifier.Write(std::span(buffer).first(count));
  return MatchesChecksum(options.ChecksumType, options.Checksum, verifier.GetResult());
}

void Abandon(const std::string& workPath, const std::string& destPath) {
  MultiFileStream::Delete(workPath);
  if (workPath != destPath) rt::File::Delete(workPath);
}

bool Accept(const std::string& workPath, const std::string& destPath, const DownloadOptions& options,
            const std::optional<std::string>& checksum) {
  if (!MatchesChecksum(options.ChecksumType, options.Checksum, checksum)) {
    rt::File::Delete(workPath);
    return false;
  }
  if (workPath != destPath) rt::FileReplacement::MoveIntoPlace(workPath, destPath);
  return true;
}

}  // namespace ZQV::Impl::DL::WorkFile
