#pragma once
#include "engine/core/Event.h"
#include "engine/files/Stream.h"
#include "engine/net/WebRequest.h"

namespace App::Main {

// Files of the package have to be fetched out of it before they can be read. Loaders do that in the background, and at
// once for whoever cannot wait.
class IFileStreamLoader : public rt::Object {
 public:
  rt::Event<const rt::Ref<IFileStreamLoader>&> OnComplete;  // once, at the end
  bool IsDone() const { return _isDone; }
  const std::exception_ptr& GetException() const { return _exception; }
  // Returns the stream that this step loaded, or null for a step that only prepares the next one.
  const rt::Ref<rt::Stream>& GetLoadedStream() const { return _loadedStream; }
  // Sleeps until it is done.
  virtual void WaitForCompletion() = 0;

 protected:
  void Finish(std::exception_ptr error = nullptr);
  rt::Ref<rt::Stream> _loadedStream;

 private:
  bool _isDone = false;
  std::exception_ptr _exception;
};

// One way to get at a file. When it gives no stream the next step tries another.
class IFileStreamLoadingStep : public IFileStreamLoader {
 public:
  void Start();
  virtual rt::Ref<IFileStreamLoadingStep> NextStep() const { return nullptr; }
  void WaitForCompletion() override;

 protected:
  // Returns the request that the step ends with, or null when it is done at once.
  virtual rt::Ref<rt::WebRequest> Begin() = 0;
  virtual void OnRequestEnded(const rt::Ref<rt::WebRequest>& request) = 0;

 private:
  void EndRequest();
  rt::Ref<rt::WebRequest> _request;
};

// Runs steps until one gives a stream.
class AppMainFileStreamLoader : public IFileStreamLoader {
  RT_LOCAL_OBJECT(AppMainFileStreamLoader)
  static rt::Ref<AppMainFileStreamLoader> Run(rt::Ref<IFileStreamLoadingStep> step);
  void WaitForCompletion() override;

 private:
  void GoOn();
  void OnStepCompleted(const rt::Ref<IFileStreamLoader>&) { GoOn(); }
  rt::Ref<IFileStreamLoadingStep> _step;
};

// Copies a packaged file to a place where it can be read. A plain file needs no copy.
class CopyFileStep : public IFileStreamLoadingStep {
 protected:
  CopyFileStep(std::string existingFilePath, std::string persistantFilePath)
      : _existingFilePath(std::move(existingFilePath)), _persistantFilePath(std::move(persistantFilePath)) {}
  rt::Ref<rt::WebRequest> Begin() override;
  void OnRequestEnded(const rt::Ref<rt::WebRequest>& request) override;
  virtual void OnFileCopied() {}

  const std::string _existingFilePath;
  const std::string _persistantFilePath;
};

class TryCopyFileStep : public CopyFileStep {
  RT_LOCAL_OBJECT(TryCopyFileStep)
  TryCopyFileStep(std::string existing, std::string target) : CopyFileStep(std::move(existing), std::move(target)) {}
};

// Reads the copy, and the packaged file itself where there can be none.
class TryCopyAndReadStep : public CopyFileStep {
  RT_LOCAL_OBJECT(TryCopyAndReadStep)
  TryCopyAndReadStep(std::string existing, std::string target) : CopyFileStep(std::move(existing), std::move(target)) {}
  rt::Ref<IFileStreamLoadingStep> NextStep() const override;

 protected:
  void OnFileCopied() override;
};

// Reads a packaged file into memory, and opens a plain one.
class LoadIntoMemoryStep : public IFileStreamLoadingStep {
  RT_LOCAL_OBJECT(LoadIntoMemoryStep)
  explicit LoadIntoMemoryStep(std::string filePath) : _filePath(std::move(filePath)) {}

 protected:
  rt::Ref<rt::WebRequest> Begin() override;
  void OnRequestEnded(const rt::Ref<rt::WebRequest>& request) override;

 private:
  const std::string _filePath;
};

}  // namespace App::Main
