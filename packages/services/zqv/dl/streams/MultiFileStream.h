#pragma once
#include "engine/files/FileStream.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "services/zqv/dl/streams/DownloadStream.h"
#include "services/zqv/dl/streams/MFSFormat.h"

namespace ZQV::Impl::DL {

// A download in several parts, each in a file of its own beside the destination. It is written at positions of the
// whole file, by any thread; each part goes on from where an earlier attempt has left it. Finish() joins the parts.
//
//   auto file = rt::New<MultiFileStream>(path, MFSHeadData{3, size, eTag}, true);
//   file->Write(file->GetSectionPosition(1), bytes);
class MultiFileStream : public DownloadStream {
  RT_LOCAL_OBJECT(MultiFileStream, DownloadStream)
  // Without a head it opens what is there. Parts of another version of the file are deleted or refused with a
  // FileLoadException; those of the same version stay, in the number that they were made in.
  MultiFileStream(std::string fileName, std::optional<MFSHeadData> head, bool deleteUnMatchingOldFiles);

  static bool Exists(const std::string& fileName);
  // Reads the head file that belongs to `fileName`. Returns nothing when the head file is missing or damaged.
  static std::optional<MFSHeadData> ReadHead(const std::string& fileName);
  // Its parts and its record. False, and nothing is deleted, without a readable record.
  static bool Delete(const std::string& fileName);
  // The same, but a damaged record is deleted too. The destination and other files of a like name stay.
  static void DeleteParts(const std::string& fileName);

  const std::optional<MFSHeadData>& GetHeadData() const { return _headData; }
  int GetSectionCount() const;
  MFSPartData GetSectionHeadData(int sectionIndex) const;
  // Up to where the part has been received: in the whole file, or how many bytes of it.
  int64_t GetSectionPosition(int sectionIndex, bool relative = false) const;

  // IndexOutOfRangeException for bytes that belong to no part.
  void Write(int64_t position, std::span<const uint8_t> bytes);
  rt::Task<> WriteAsync(int64_t position, std::vector<uint8_t> bytes, rt::CancelToken token = {});
  // What has not arrived yet reads as zeros.
  size_t Read(int64_t position, std::span<uint8_t> buffer);

  bool IsDisposed() const override { return !_headData; }
  bool CanRead() const override { return _headData.has_value(); }
  bool CanWrite() const override { return _headData.has_value(); }
  bool CanSeek() const override { return _headData.has_value(); }
  int64_t GetLength() const override { return _headData ? _headData->Size : 0; }
  int64_t GetPosition() const override { return _position; }
  void SetPosition(int64_t position) override;
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;
  void Flush() override;

  void SetChecksumVerifier(rt::Ref<IChecksumVerifier> verifier) override { _checksumVerifier = std::move(verifier); }
  // Joins the parts into the destination, closes this stream and gives the checksum. Whoever closes it meanwhile does
  // not wait: the parts stay, and this throws an ObjectDisposedException. What is missing of a part becomes zeros. A
  // buffer size below 1 stands for DL::downloadBufferSize.
  std::optional<std::string> ExportToDisk(bool deleteSectionFiles, bool overwrite, int bufferSize);
  std::optional<std::string> Finish() override { return ExportToDisk(true, true, 0); }
  void Close() override;

 private:
  struct SectionData {
    MFSPartData Data;
    rt::Ref<rt::FileStream> Stream;
    int64_t Position = 0;  // bytes received
    int64_t GetEnd() const { return Data.Start + Data.Length; }
  };

  std::string GetHeadPath() const { return _fileName + MFSHeadHelper::HEAD_FILE_SUFFIX; }
  std::string GetPartPath(size_t index) const { return _fileName + "." + std::to_string(index); }
  void ReconcileHead(const std::optional<MFSHeadData>& head, bool deleteUnMatchingOldFiles);
  void OpenSections();
  void CheckOpen() const;
  SectionData OpenSection(size_t index, int64_t start, int64_t length);
  SectionData* FindSection(int64_t position);
  const SectionData& GetSection(int sectionIndex) const;
  void CopySection(const SectionData& section, rt::FileStream& target, std::span<uint8_t> buffer);

  const std::string _fileName;
  std::optional<MFSHeadData> _headData;
  mutable std::mutex _lock;
  std::vector<SectionData> _sections;
  rt::Ref<IChecksumVerifier> _checksumVerifier;
  int64_t _position = 0;
  bool _isJoining = false;  // the thread that joins the parts closes their files
};

}  // namespace ZQV::Impl::DL
