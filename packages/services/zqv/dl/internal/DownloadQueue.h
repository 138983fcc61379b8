#pragma once
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

// Downloads several files one after the other, told as one download. The first that fails ends it.
rt::Ref<::ZQV::DL::IDownloadQueue> StartDownloadQueue(std::vector<::ZQV::DL::QueueItem> items,
                                                      std::string destDirectory,
                                                      rt::Ref<::ZQV::DL::ComplexDownloadOptions> defaultOptions);

}  // namespace ZQV::Impl::DL
