#pragma once
#include "services-2d/download/default/ComplexDownloadDetail.h"

namespace Kestrum::DownLoad::Default {

// Several files one after the other, told as one download. The first that fails ends it.
class DownloadQueue : public DownloadDetailBase, public DL::IDownloadQueue {
  RT_OBJECT(DownloadQueue)
  DownloadQueue(std::vector<DL::QueueItem> items, std::string destDirectory,
                rt::Ref<DL::ComplexDownloadOptions> defaultOptions);

  // Runs the queue and ends with it. A second call does nothing.
  rt::Task<> Start();
  void Stop() override;

  const std::vector<DL::QueueItem>& GetItems() const override { return _items; }
  int GetCurrentIndex() const override { return _currentIndex; }
  rt::Ref<DL::IDownloadDetail> GetCurrentDetail() const override { return _currentDetail; }
  float GetProgress() const override { return _progress; }
  int GetHttpCode() const override { return _httpCode; }

 private:
  rt::Task<> Run();
  // Fills the sizes when all of them can be had.
  rt::Task<> MeasureItems();
  rt::Task<> DownloadItem(DL::QueueItem item);
  void UpdateProgress(float itemProgress);

  const std::vector<DL::QueueItem> _items;
  const std::string _destDir;
  const rt::Ref<DL::ComplexDownloadOptions> _defaultOptions;
  std::vector<double> _bytes;  // empty when a size is unknown
  rt::Ref<DownloadTokens> _tokens;
  rt::Ref<ComplexDownloadDetail> _currentDetail;
  int _currentIndex = -1;
  int _httpCode = 0;
  float _progress = 0;
};

}  // namespace Kestrum::DownLoad::Default
