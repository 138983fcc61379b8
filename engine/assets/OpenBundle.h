#pragma once
#include "engine/assets/AssetLocation.h"
#include "engine/assets/BundleRequest.h"

namespace rt {

// A bundle that a location leads to. It is opened for the first who uses it and closed after the last.
class OpenBundle : public Object {
  RT_LOCAL_OBJECT(OpenBundle)
  static Ref<OpenBundle> Use(const Ref<AssetLocation>& location);
  const Ref<BundleRequest>& GetRequest() const { return _request; }

  OpenBundle(std::string key, Ref<BundleRequest> request) : _key(std::move(key)), _request(std::move(request)) {}

 protected:
  ~OpenBundle() override;

 private:
  std::string _key;
  Ref<BundleRequest> _request;
};

}  // namespace rt
