#pragma once
#include <condition_variable>
#include <memory>
#include <mutex>

#include "engine/assets/AssetReaders.h"
#include "engine/assets/BundleContent.h"

namespace rt {

// Does the part of making a bundle's assets that needs no main thread, for each only once. Any thread may use it.
class AssetPreparer : public std::enable_shared_from_this<AssetPreparer> {
 public:
  explicit AssetPreparer(std::shared_ptr<const BundleContent> content);
  const BundleContent& GetContent() const { return *_content; }

  // An asset, or those at these addresses, with all that they refer to in this and in other open bundles.
  void PrepareAll(size_t asset) { PrepareAll({Place{shared_from_this(), asset}}); }
  void PrepareAll(const std::vector<std::string>& addresses);
  // Does it now if nobody has. What went wrong is thrown by make().
  PreparedAsset Take(size_t asset);
  // What is made need not be prepared, until it is gone.
  void SetMade(size_t asset, bool made);
  // Lets go of what nobody took.
  void Clear();
  // "/data/hall.bundle: textures/lamp.png"
  std::string Describe(size_t asset) const;

  // Opens and closes it for the references of other bundles.
  static void Open(std::shared_ptr<AssetPreparer> preparer);
  static void Close(const std::shared_ptr<AssetPreparer>& preparer);

 private:
  enum class State : uint8_t { Untouched, Busy, Ready, Made };
  struct Place {
    std::shared_ptr<AssetPreparer> bundle;
    size_t asset;
    auto operator<=>(const Place&) const = default;
  };
  static void PrepareAll(std::vector<Place> places);
  void FindPlaces(const std::string& address, std::vector<Place>& places);
  // Gives what it refers to.
  std::vector<std::string> Prepare(size_t asset);
  PreparedAsset Read(size_t asset) const;

  const std::shared_ptr<const BundleContent> _content;
  std::mutex _lock;
  std::condition_variable _change;
  std::vector<State> _states;
  std::unordered_map<size_t, PreparedAsset> _ready;
};

}  // namespace rt
