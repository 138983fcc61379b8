/*
 * Spreads one download over several part files and joins them into the destination at the end. The
 * constructor first settles the head record, which fixes the number of parts, and then opens each
 * part, keeping the bytes of those whose header still matches. Writes and reads take positions of
 * the whole file and are split at part borders under `_lock`. ExportToDisk copies the parts
 * without holding the lock throughout, so Close can cut in; the reset `_headData` tells the
 * copying thread to give up.
 */
#include "services/zqv/dl/streams/MultiFileStream.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

namespace {

// Rounds up, so that the parts cover the whole file: 10 bytes in 4 parts give 9 / 4 + 1 = 3 bytes
// each, and the last part takes the 1 that is left. Needs a size and a count of at least 1.
int64_t PartSize(const MFSHeadData& head) { return (head.Size - 1) / head.ThreadCount + 1; }

// Small files may have room for fewer parts than were asked for.
MFSHeadData Fitted(MFSHeadData head) {
  if (head.ThreadCount < 1 || head.Size < 1) throw rt::NotSupportedException("目标文件无法读取");
  int64_t size = PartSize(head);
  // 5 bytes for 4 parts give a part size of 2 and so only 4 / 2 + 1 = 3 parts. Fitting the result
  // again changes nothing, so a stored record leads to the same borders later.
  head.ThreadCount = static_cast<int>((head.Size - 1) / size + 1);
  return head;
}

bool IsNumber(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

bool IsPartFile(const std::string& path) {
  uint8_t start[3];
  size_t count = rt::File::OpenRead(path)->Read(start);
  // An empty file counts as a part, since OpenSection creates the file before it writes the
  // header. The literal must match MFSPartHelper's signature.
  return count == 0 || std::string_view(reinterpret_cast<char*>(start), count) == "ZDL";
}

}  // namespace

MultiFileStream::MultiFileStream(std::string fileName, std::optional<MFSHeadData> head, bool deleteUnMatchingOldFiles)
    : _fileName(std::move(fileName)) {
  ReconcileHead(head, deleteUnMatchingOldFiles);
  OpenSections();
}

void MultiFileStream::ReconcileHead(const std::optional<MFSHeadData>& head, bool deleteUnMatchingOldFiles) {
  if (!head || !deleteUnMatchingOldFiles) {
    _headData = MFSHeadHelper::Read(GetHeadPath());
    if (_headData) _headData = Fitted(*_headData);
    if (!head && !_headData) throw rt::FileNotFoundException();
    if (head && _headData && !head->IsSameFile(*_headData)) {
      throw rt::FileLoadException(
          "头部文件与现存的头部文件不匹配，请提前删除文件，或直接在构造函数中将deleteUnMatchingOldFiles设置为true");
    }
  } else {
    // A damaged record must not stand in the way of every later download.
    std::optional<MFSHeadData> stored = ReadHead(_fileName);
    if (stored && stored->IsSameFile(*head) && stored->ThreadCount > 0)
      _headData = Fitted(*stored);
    else if (Exists(_fileName))
      DeleteParts(_fileName);
  }
  // The stored part count wins over the requested one: with 4 parts on disk and 8 asked for, the
  // download goes on with 4.
  if (_headData) return;
  _headData = Fitted(*head);
  // Written before the parts are created, because DeleteParts looks for parts only beside a
  // readable record.
  MFSHeadHelper::Write(GetHeadPath(), *_headData);
}

void MultiFileStream::OpenSections() {
  const int64_t size = PartSize(*_headData);
  for (int i = 0; i < _headData->ThreadCount; ++i) {
    int64_t start = i * size;
    _sections.push_back(OpenSection(i, start, std::min(size, _headData->Size - start)));
  }
}

MultiFileStream::SectionData MultiFileStream::OpenSection(size_t index, int64_t start, int64_t length) {
  auto stream = rt::New<rt::FileStream>(GetPartPath(index), rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite);
  if (stream->GetLength() > 0) {
    try {
      MFSPartData stored = MFSPartHelper::ReadHeader(stream);
      // How far the part came is known from the file's length alone: 1049 bytes with a 25-byte
      // header mean 1024 received.
      int64_t received = stream->GetLength() - stored.HeadSize;
      if (stored.ETag == _headData->ETag && stored.Start == start && stored.Length == length && received <= length)
        return {stored, stream, received};
    } catch (const rt::Exception&) {
      // No part file, or half a header: it starts again.
    }
    stream->SetLength(0);
  }
  return {MFSPartHelper::WriteHeader(stream, {start, length, _headData->ETag}), stream, 0};
}

bool MultiFileStream::Exists(const std::string& fileName) {
  return rt::File::Exists(fileName + MFSHeadHelper::HEAD_FILE_SUFFIX);
}

std::optional<MFSHeadData> MultiFileStream::ReadHead(const std::string& fileName) {
  try {
    return MFSHeadHelper::Read(fileName + MFSHeadHelper::HEAD_FILE_SUFFIX);
  } catch (const rt::Exception&) {
    return {};
  }
}

bool MultiFileStream::Delete(const std::string& fileName) {
  if (!ReadHead(fileName)) return false;
  try {
    DeleteParts(fileName);
    return true;
  } catch (const rt::IOException&) {
    return false;
  }
}

void MultiFileStream::DeleteParts(const std::string& fileName) {
  std::string folder = rt::Path::GetDirectoryName(fileName), prefix = rt::Path::GetFileName(fileName) + ".";
  if (ReadHead(fileName)) {
    for (const std::string& path : rt::Directory::GetFiles(folder.empty() ? "." : folder)) {
      std::string name = rt::Path::GetFileName(path);
      if (name.starts_with(prefix) && IsNumber(std::string_view(name).substr(prefix.size())) && IsPartFile(path))
        rt::File::Delete(path);
    }
  }
  // Last, because without the record a repeated call would no longer look for the parts that a
  // failed one has left.
  rt::File::Delete(fileName + MFSHeadHelper::HEAD_FILE_SUFFIX);
}

int MultiFileStream::GetSectionCount() const {
  std::lock_guard guard(_lock);
  return static_cast<int>(_sections.size());
}

const MultiFileStream::SectionData& MultiFileStream::GetSection(int sectionIndex) const {
  if (sectionIndex < 0 || static_cast<size_t>(sectionIndex) >= _sections.size())
    throw rt::ArgumentOutOfRangeException("sectionIndex");
  return _sections[static_cast<size_t>(sectionIndex)];
}

MFSPartData MultiFileStream::GetSectionHeadData(int sectionIndex) const {
  std::lock_guard guard(_lock);
  return GetSection(sectionIndex).Data;
}

int64_t MultiFileStream::GetSectionPosition(int sectionIndex, bool relative) const {
  std::lock_guard guard(_lock);
  if (!_headData) throw rt::IOException("不可读取");
  const SectionData& section = GetSection(sectionIndex);
  return section.Position + (relative ? 0 : section.Data.Start);
}

// Callers hold `_lock`. The end is exclusive, so a position on a border belongs to the later part.
MultiFileStream::SectionData* MultiFileStream::FindSection(int64_t position) {
  for (SectionData& section : _sections) {
    if (position >= section.Data.Start && position < section.GetEnd()) return &section;
  }
  return nullptr;
}

void MultiFileStream::Write(int64_t position, std::span<const uint8_t> bytes) {
  std::lock_guard guard(_lock);
  while (!bytes.empty()) {
    SectionData* section = FindSection(position);
    if (!section) throw rt::IndexOutOfRangeException("部分数据没有被写入成功，可能超出了可写范围");
    // With parts of 1000 bytes, 300 bytes at position 900 put 100 into the first part and 200 into
    // the second. If the data runs past the last part, the pieces before that are already written
    // when it throws.
    size_t count = std::min(bytes.size(), static_cast<size_t>(section->GetEnd() - position));
    section->Stream->SetPosition(section->Data.HeadSize + (position - section->Data.Start));
    section->Stream->Write(bytes.first(count));
    // Follows the latest write and is no sum, so each part must be filled from front to back
    // without gaps for this to mean bytes received.
    section->Position = section->Stream->GetPosition() - section->Data.HeadSize;
    position += static_cast<int64_t>(count);
    bytes = bytes.subspan(count);
  }
}

rt::Task<> MultiFileStream::WriteAsync(int64_t position, std::vector<uint8_t> bytes, rt::CancelToken token) {
  // The job holds a reference to the stream and owns the bytes, so the caller may let go of both.
  return rt::RunOnWorker([self = rt::Ref(this), position, bytes = std::move(bytes)] { self->Write(position, bytes); },
                         std::move(token));
}

size_t MultiFileStream::Read(int64_t position, std::span<uint8_t> buffer) {
  std::lock_guard guard(_lock);
  size_t done = 0;
  while (done < buffer.size()) {
    SectionData* section = FindSection(position);
    if (!section) break;
    std::span<uint8_t> rest = buffer.subspan(done);
    std::span<uint8_t> piece = rest.first(std::min(rest.size(), static_cast<size_t>(section->GetEnd() - position)));
    section->Stream->SetPosition(section->Data.HeadSize + (position - section->Data.Start));
    size_t filled = 0;
    while (size_t count = section->Stream->Read(piece.subspan(filled))) filled += count;
    // A part file shorter than its range ends early; the zeros keep later parts at their right
    // offsets in the buffer.
    std::ranges::fill(piece.subspan(filled), 0);
    position += static_cast<int64_t>(piece.size());
    done += piece.size();
  }
  return done;
}

void MultiFileStream::SetPosition(int64_t position) {
  _position = position;
  if (position < 0 || position > GetLength()) throw rt::IndexOutOfRangeException("Position");
}

size_t MultiFileStream::Read(std::span<uint8_t> buffer) {
  if (!_headData) throw rt::IOException("无法读取");
  size_t count = Read(_position, buffer);
  _position += static_cast<int64_t>(count);
  return count;
}

void MultiFileStream::Write(std::span<const uint8_t> bytes) {
  if (!_headData) throw rt::IOException("没有section可写");
  Write(_position, bytes);
  _position += static_cast<int64_t>(bytes.size());
}

void MultiFileStream::Flush() {
  std::lock_guard guard(_lock);
  for (SectionData& section : _sections) section.Stream->Flush();
}

std::optional<std::string> MultiFileStream::ExportToDisk(bool deleteSectionFiles, bool overwrite, int bufferSize) {
  if (rt::File::Exists(_fileName) && !overwrite) throw rt::IOException("文件已存在");
  if (bufferSize < 1) bufferSize = std::max(::ZQV::DL::downloadBufferSize, 1);
  std::vector<SectionData> sections;
  {
    std::lock_guard guard(_lock);
    CheckOpen();
    // The copies hold references to the part files, so these outlive a Close that clears
    // `_sections`; `_isJoining` keeps Close from closing them under the reader.
    sections = _sections;
    _isJoining = true;
  }
  std::vector<uint8_t> buffer(static_cast<size_t>(bufferSize));
  auto target = rt::New<rt::FileStream>(_fileName, rt::FileMode::Create, rt::FileAccess::Write);
  for (const SectionData& section : sections) CopySection(section, *target, buffer);
  // The parts are the only other copy, so the destination must be on disk before they are deleted.
  target->FlushToDisk();
  target->Close();
  if (deleteSectionFiles) {
    // Under the lock a Close comes either before this check, and the parts stay, or after the
    // deletion has ended.
    std::lock_guard guard(_lock);
    CheckOpen();
    for (size_t i = 0; i < sections.size(); ++i) rt::File::Delete(GetPartPath(i));
    rt::File::Delete(GetHeadPath());
  }
  Close();
  return _checksumVerifier ? std::optional(_checksumVerifier->GetResult()) : std::nullopt;
}

void MultiFileStream::CheckOpen() const {
  if (!_headData) throw rt::ObjectDisposedException("The download has been closed: " + _fileName);
}

void MultiFileStream::CopySection(const SectionData& section, rt::FileStream& target, std::span<uint8_t> buffer) {
  target.SetPosition(section.Data.Start);
  section.Stream->SetPosition(section.Data.HeadSize);
  while (size_t count = section.Stream->Read(buffer)) {
    target.Write(buffer.first(count));
    if (_checksumVerifier) _checksumVerifier->Write(buffer.first(count));
    // Checked after each buffer, so a Close ends the copying after at most one more piece, not
    // after the whole file.
    std::lock_guard guard(_lock);
    CheckOpen();
  }
  // The system fills the gap with zeros.
  if (target.GetLength() < section.GetEnd()) target.SetLength(section.GetEnd());
}

void MultiFileStream::Close() {
  std::lock_guard guard(_lock);
  if (!_isJoining)
    for (SectionData& section : _sections) section.Stream->Close();
  _sections.clear();
  _headData.reset();
  _position = 0;
}

}  // namespace ZQV::Impl::DL
