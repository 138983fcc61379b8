#pragma once
#include "engine/tasks/CancelToken.h"

namespace ZQV::Defaults {

// One way to copy a file out of the package.
class ILoaderStep : public rt::Interface {
 public:
  RT_INTERFACE(ILoaderStep)
  // Copies the file on this thread. Returns null, or the step that is to try it when this one could not.
  virtual rt::Ref<ILoaderStep> Copy() = 0;
};

// What the steps share: the path relative to the package's streaming files, and that of the copy.
class LoaderStep : public rt::Object, public ILoaderStep {
  RT_LOCAL_OBJECT(LoaderStep, rt::Object, ILoaderStep)
  LoaderStep(rt::CancelToken token, std::string relativePath, std::string cachePath)
      : _token(std::move(token)), _fromPath(std::move(relativePath)), _toPath(std::move(cachePath)) {}

 protected:
  const rt::CancelToken _token;
  const std::string _fromPath;
  const std::string _toPath;
};

// Lets the engine's web request fetch the file by its address inside the package.
class WebRequestCacheStep : public LoaderStep {
  RT_LOCAL_OBJECT(WebRequestCacheStep, LoaderStep)
  using LoaderStep::LoaderStep;
  rt::Ref<ILoaderStep> Copy() override;
};

// Copies the file through the package reader. The last step there is.
class PackageReaderCacheStep : public LoaderStep {
  RT_LOCAL_OBJECT(PackageReaderCacheStep, LoaderStep)
  using LoaderStep::LoaderStep;
  rt::Ref<ILoaderStep> Copy() override;
};

}  // namespace ZQV::Defaults
