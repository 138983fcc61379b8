#pragma once
#include "services/zqv/dl/common/DownloadOptions.h"
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

// A download never costs a file that is there: it is then written beside it, and takes its place once it is checked.
namespace ZQV::Impl::DL::WorkFile {

// Returns the path to which a download in so many parts is written. An unfinished one goes on where it lies.
std::string Choose(const std::string& destPath, int parts);

// Whether the destination holds the wanted file, as only its checksum can tell. It reads the whole file.
bool IsInPlace(const std::string& destPath, const DownloadOptions& options, IChecksumVerifier& verifier);

// Deletes what an unfinished download has left, which the file at the destination has made needless.
void Abandon(const std::string& workPath, const std::string& destPath);

// Puts a complete file of this checksum in its place. A wrong one is deleted, since nobody could tell it from a good
// one later, and false is returned.
bool Accept(const std::string& workPath, const std::string& destPath, const DownloadOptions& options,
            const std::optional<std::string>& checksum);

}  // namespace ZQV::Impl::DL::WorkFile
