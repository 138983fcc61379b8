/*
 * Fetches the sections of a file side by side and joins them at the end. Receive counts what
 * earlier attempts have left and starts one StartDownload for each section; the base class calls
 * Complete from its finishing step.
 */
#include "services/zqv/dl/http/ComplexDownloaderMultiThread.h"

#include "engine/tasks/WhenAll.h"

namespace ZQV::Impl::DL {

rt::Task<> ComplexDownloaderMultiThread::Receive() {
  auto parts = rt::New<MultiFileStream>(_workPath, MFSHeadData{_order.options->ThreadCount, _size, _eTag}, true);
  _fileStream = parts;
  parts->SetChecksumVerifier(MakeVerifier());
  const int count = parts->GetSectionCount();
  // With true the position counts from the start of the section, otherwise from the start of the
  // file.
  for (int i = 0; i < count; ++i) _downloadedBytes += parts->GetSectionPosition(i, true);
  std::vector<rt::Task<>> tasks;
  for (int i = 0; i < count; ++i) tasks.push_back(Attempt(StartDownload(parts, i)));
  co_await rt::WhenAll(std::move(tasks));
}

rt::Task<> ComplexDownloaderMultiThread::StartDownload(rt::Ref<MultiFileStream> parts, int index) {
  const MFSPartData part = parts->GetSectionHeadData(index);
  const int64_t first = parts->GetSectionPosition(index), end = part.Start + part.Length;
  if (first >= end) co_return;
  // A section of 50 bytes at 100 with 20 on disk asks for 120 to 149.
  rt::Ref<rt::HttpResponse> response = co_await Request(true, first, end);
  if (!IsPartFrom(*response, first)) FailAsRefused(*response);
  co_await ReadBody(response, end - first, [parts, index](std::span<const uint8_t> bytes) {
    parts->Write(parts->GetSectionPosition(index), bytes);
  });
}

std::optional<std::string> ComplexDownloaderMultiThread::Complete(DownloadStream& stream) const {
  auto& parts = static_cast<MultiFileStream&>(stream);
  // Multiplied in 64 bits, as an int could overflow, then held to 64 MiB.
  int64_t bufferSize = int64_t{_order.bufferSize} * parts.GetSectionCount();
  return parts.ExportToDisk(true, true, static_cast<int>(std::clamp<int64_t>(bufferSize, 1, 1 << 26)));
}

}  // namespace ZQV::Impl::DL
