#pragma once
#include "engine/assets/AssetBundle.h"
#include "engine/net/WebRequest.h"

namespace rt {

// "http://…" or "https://…".
bool IsOnline(const std::string& address);

// Opens a bundle in the background, after its download where there is one.
class BundleOpening : public BundleRequest {
  RT_LOCAL_OBJECT(BundleOpening, BundleRequest)
  using Content = std::shared_ptr<const BundleContent>;

  // The name is for messages. `open` runs on any thread.
  BundleOpening(std::string name, Delegate<Content()> open) : _name(std::move(name)), _open(std::move(open)) {}
  void Start(const Ref<WebRequest>& download = nullptr);

  void WaitForCompletion() override;
  Ref<AssetBundle> GetAssetBundle() override;

 private:
  void BeginOpening();
  Task<> Follow();
  void Finish();

  std::string _name;
  Delegate<Content()> _open;
  Ref<WebRequest> _download;
  Task<Content> _content;
  Ref<AssetBundle> _bundle;
};

}  // namespace rt
