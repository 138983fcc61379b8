#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/files/Stream.h"

// What lies beside the destination of an unfinished download: a text record of the whole, "<file>.head", and for
// downloads in several parts one binary file for each, "<file>.0", "<file>.1", ...
namespace ZQV::Impl::DL {

struct MFSHeadData {
  int ThreadCount = 1;  // parts
  int64_t Size = 0;     // of the whole file
  std::string ETag;     // the version of the file, as the server tells them apart

  // Part files of one may serve the other.
  bool IsSameFile(const MFSHeadData& other) const { return Size == other.Size && ETag == other.ETag; }
};

class MFSHeadHelper {
 public:
  static constexpr const char* HEAD_FILE_SUFFIX = ".head";
  // Reads a head file. Returns nothing when the file is missing; throws NotSupportedException when it is damaged.
  static std::optional<MFSHeadData> Read(const std::string& path);
  // With the folder, when it is missing.
  static void Write(const std::string& path, const MFSHeadData& data);
};

struct MFSPartData {
  int64_t Start = 0;  // in the whole file
  int64_t Length = 0;
  std::optional<std::string> ETag;  // no empty one
  int HeadSize = 0;                 // where the part's bytes begin
};

class MFSPartHelper {
 public:
  static constexpr int HEAD_SIZE_CONST = 20;
  static constexpr char SIGNATURE_0 = 'Z', SIGNATURE_1 = 'D', SIGNATURE_2 = 'L';
  // NotSupportedException for what is no part file.
  static MFSPartData ReadHeader(const rt::Ref<rt::Stream>& stream);
  // Into an empty stream. Gives the data with its HeadSize.
  static MFSPartData WriteHeader(const rt::Ref<rt::Stream>& stream, const MFSPartData& data);
};

}  // namespace ZQV::Impl::DL
