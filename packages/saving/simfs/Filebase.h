#pragma once
#include "saving/simfs/Customizer.h"
#include "saving/simfs/SimFSException.h"
#include "saving/simfs/SimFileStream.h"

namespace SimFS {

enum class OpenFileMode {
  Open,  // for reading only; the others create the file and its directories
  OpenOrCreate,
  Truncate,
  Append,
};

// A file system inside one file or stream (see Format.h).
//
//   auto saves = rt::New<Filebase>(path, 256, 4);
//   auto transaction = saves->BeginTransaction();
//   saves->WriteAllBytes("stages/home", bytes, transaction);
//   saves->Delete("stages/shed", SimFSType::Any, transaction);
//   transaction->Commit();
//   saves->Dispose();
//
// Paths have at most 40 names between slashes, each of at most 248 bytes; "/" is the root, and dots mean nothing. A
// change without a transaction commits by itself, even what it did before an error; only Move and Copy roll back then.
// The `throws` flags decide whether something missing, or in the way, is an error or makes the call do nothing.
//
// One thread at a time, except that BeginTransaction, and ending a transaction without changes, may run beside it.
class Filebase : public rt::Object, public rt::IDisposable {
  RT_LOCAL_OBJECT(Filebase, rt::IDisposable)
  using Path = std::string_view;
  using Trans = rt::Ref<Transaction>;
  static constexpr int kMaxDepth = 40;
  static constexpr int kMaxNameLength = 248;

  // The sizes are for a new container; an existing one keeps its own.
  explicit Filebase(const std::string& filebasePath, uint16_t blockSize = 1024, uint8_t attributeSize = 0,
                    const Customizer& customizer = {});
  explicit Filebase(rt::Ref<rt::Stream> stream, uint16_t blockSize = 1024, uint8_t attributeSize = 0,
                    const Customizer& customizer = {});

  Trans BeginTransaction(std::string_view friendlyName = {});

  // Answers Any when nothing has the path.
  SimFSType Exists(Path path);
  bool Exists(Path path, SimFSType fsType);
  bool Exists(Path parentDirPath, Path path, SimFSType fsType = SimFSType::Any);

  void Delete(Path path, SimFSType fsType = SimFSType::Any, Trans transaction = {}, bool throwsIfNotExist = false);
  void Delete(const SimFileInfo& file, Trans transaction = {}, bool throwsIfNotExist = false);
  void Delete(const SimDirectoryInfo& dir, Trans transaction = {}, bool throwsIfNotExist = false);

  // Moving creates the target's directories. Here and in Copy, fsType has no effect.
  void Move(Path path, Path targetPath, SimFSType fsType = SimFSType::Any, bool overwrite = true,
            Trans transaction = {}, bool throws = false);
  void Move(const SimFileInfo& fromInfo, Path targetPath, bool overwrite = true, Trans transaction = {},
            bool throws = false);
  void Move(const SimDirectoryInfo& fromInfo, Path targetPath, bool overwrite = true, Trans transaction = {},
            bool throws = false);

  // Copies the content of files, but neither attributes nor empty directories, and merges into an existing directory.
  // With `throws` the target's directories must exist.
  void Copy(Path path, Path targetPath, bool overwrite = true, Trans transaction = {}, bool throws = false);
  void Copy(const SimFileInfo& fromInfo, Path targetPath, SimFSType fsType = SimFSType::Any, bool overwrite = true,
            Trans transaction = {}, bool throws = false);
  void Copy(const SimDirectoryInfo& dir, Path targetPath, SimFSType fsType = SimFSType::Any, bool overwrite = true,
            Trans transaction = {}, bool throws = false);

  // Without a transaction, a writing stream commits when it is disposed. A new file gets room for fileSize bytes. A
  // missing directory is always an error.
  rt::Ref<SimFileStream> OpenFile(Path path, OpenFileMode mode, Trans transaction = {}, int fileSize = -1,
                                  bool throwsIfNotExists = true);
  rt::Ref<SimFileStream> OpenFile(const SimDirectoryInfo& parentDir, Path fileName, OpenFileMode mode,
                                  Trans transaction = {}, int fileSize = -1, bool throwsIfNotExists = true);
  rt::Ref<SimFileStream> OpenFile(Path basePath, Path path, OpenFileMode mode, Trans transaction = {},
                                  int fileSize = -1, bool throwsIfNotExists = true);

  SimFileInfo GetFileInfo(Path path, bool throwsIfDirNotExist = false);
  SimDirectoryInfo GetDirectoryInfo(Path path, bool throwsIfDirNotExist = false);
  std::vector<uint8_t> ReadFileAttributes(Path path, bool throwsIfDirNotExist = false);
  std::vector<uint8_t> ReadFileAttributes(const SimFileInfo& fi);

  // The forms that take a list add to it.
  Names GetFiles(Path path, OutPathKind pathKind = OutPathKind::Relative, bool topDirectoryOnly = true,
                 bool throwsIfDirNotExist = false);
  void GetFiles(Path path, Names& fileNames, OutPathKind pathKind = OutPathKind::Relative, bool topDirectoryOnly = true,
                bool throwsIfDirNotExist = false);
  Names GetDirectories(Path path, OutPathKind pathKind = OutPathKind::Relative, bool topDirectoryOnly = true,
                       bool throwsIfDirNotExist = false);
  void GetDirectories(Path path, Names& dirNames, OutPathKind pathKind = OutPathKind::Relative,
                      bool topDirectoryOnly = true, bool throwsIfDirNotExist = false);

  void CreateDirectory(Path path, Trans transaction = {}, bool throwsIfAlreadyExists = false);
  void CreateParentDirectory(Path path, Trans transaction, bool throwsIfAlreadyExists = false);
  void ClearDirectory(Path path, Trans transaction = {}, bool throwsIfNotExist = false);

  void WriteAllBytes(Path path, Bytes bytes, Trans transaction = {});
  void WriteAllText(Path path, std::string_view text, Trans transaction = {});
  void WriteAllLines(Path path, const auto& lines, Trans transaction = {}) {
    WriteAllText(path, JoinLines(lines), transaction);
  }
  void AppendAllText(Path path, std::string_view text, Trans transaction = {});
  void AppendAllLines(Path path, const auto& lines, Trans transaction = {}) {
    AppendAllText(path, JoinLines(lines), transaction);
  }
  std::vector<uint8_t> ReadAllBytes(Path path);
  // Reads UTF-8, unless a byte-order mark says otherwise.
  std::string ReadAllText(Path path);
  std::vector<std::string> ReadAllLine(Path path);

  // Copies what is committed into the stream, byte for byte. After a commit that has failed half-way it writes nothing
  // and fails with UnsaveChangesMade, so that the mixture does not take the place of a good backup.
  void Backup(const rt::Ref<rt::Stream>& stream, std::span<uint8_t> buffer = {});
  // Flushes the backing stream and commits nothing.
  void Flush();
  // Fails with UnsaveChangesMade while a transaction is open; ForceDispose closes the stream regardless.
  void Dispose() override;
  void ForceDispose();

  // Returns the manager, for checks of the container's inner state.
  FSMan& GetManager() const;

 private:
  static std::string JoinLines(const auto& lines) {
    std::string text;
    for (const auto& line : lines) text.append(line) += '\n';
    return text;
  }
  void WriteFile(Path path, OpenFileMode mode, Bytes bytes, Trans transaction);

  rt::Ref<FSMan> _fsMan;
};

}  // namespace SimFS
