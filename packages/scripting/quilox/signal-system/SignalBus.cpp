#include "scripting/quilox/signal-system/SignalBus.h"

#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/Pools.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/signal-system/internal/SignalNode.h"

namespace Quillfox {
namespace {

using Owner = rt::WeakRef<rt::Object>;

constexpr int kMaxEmitLoops = 255;

// Where one owner has subscribed. When thousands of owners end, none of them has to be looked for in the whole tree.
class Places {
 public:
  void Add(const SignalNode::Ptr& node) {
    if (_nodes.size() == _nodes.capacity()) {
      std::ranges::sort(_nodes, std::owner_less<>());
      auto isSame = [](const Place& a, const Place& b) { return !a.owner_before(b) && !b.owner_before(a); };
      _nodes.erase(std::unique(_nodes.begin(), _nodes.end(), isSame), _nodes.end());
      std::erase_if(_nodes, [](const Place& place) { return place.expired(); });
      _nodes.reserve(_nodes.size() * 2 + 2);
    }
    _nodes.push_back(node);
  }
  void UnProbe(const SignalNode::Predicate& predicate) const {
    SignalNode::Removed removed;
    for (const Place& place : _nodes) {
      const SignalNode::Ptr node = place.lock();
      if (!node) continue;
      node->TryUnProbe(predicate, removed);
      node->TrimNodes(/*evenUnnamed=*/true);
    }
  }

 private:
  using Place = std::weak_ptr<SignalNode>;
  std::vector<Place> _nodes;  // some may be there twice, or gone
};

struct Bus {
  SignalNode::Ptr rootNode = std::make_shared<SignalNode>();
  std::unordered_map<Owner, Places> places;  // of the owners whose OnDestroy is listened to
  size_t placesToSearch = 64;                // with so many, those of owners that have gone without it are dropped
  int emitLoopCount = 0;
};
Bus& bus = *new Bus;  // outlives every owner

void UnProbeEverywhere(const SignalNode::Predicate& predicate) {
  SignalNode::Removed removed;
  bus.rootNode->UnProbeRecursive(predicate, removed);
}

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  UnProbeEverywhere([](const SignalListener&) { return true; });
  bus.places.clear();
});

SignalNode::Predicate OwnedBy(Owner owner) {
  return [owner](const SignalListener& listener) { return listener.refObj == owner; };
}

SignalNode::Predicate Calling(const SignalAction& action) {
  return [&action](const SignalListener& listener) { return listener.action.GetDelegate() == action.GetDelegate(); };
}

void UnProbeByTopic(std::string_view topic, const SignalNode::Predicate& predicate) {
  SignalTopicInfo info = SignalTopicInfo::Get(topic);
  SignalNode::Ptr node = bus.rootNode;
  for (int i = 0; node && i < info.GetSegmentCount(); ++i) node = node->FindChild(info.GetSegment(i));
  if (!node) return;
  SignalNode::Removed removed;
  node->TryUnProbe(predicate, removed);
  node->TrimNodes();
}

void DropPlacesOfTheDead() {
  std::erase_if(bus.places, [](const auto& entry) { return !entry.first.IsAlive(); });
  bus.placesToSearch = std::max<size_t>(64, bus.places.size() * 2);
}

void WatchDestruction(const Owner& owner, Plainkit::IDestroyable& destroyable, const SignalNode::Ptr& node) {
  if (bus.places.size() >= bus.placesToSearch) DropPlacesOfTheDead();
  const auto [known, isNew] = bus.places.try_emplace(owner);
  known->second.Add(node);
  if (!isNew) return;
  destroyable.GetOnDestroy()->AddListener([owner] {
    if (const auto entry = bus.places.extract(owner)) entry.mapped().UnProbe(OwnedBy(owner));
  });
}

void ProbeInternal(std::string_view topic, const rt::Ref<rt::Object>& refObj, bool isWeakRef, SignalAction action) {
  SignalHelper::PreprocessTopic(topic);
  if (action.GetDelegate().IsNull()) throw rt::ArgumentNullException("action");
  auto destroyable = rt::Cast<Plainkit::IDestroyable>(refObj);
  if (!refObj || (destroyable && destroyable->GetDestroyed())) return DLog::LogError("refObj is null");

  SignalTopicInfo info = SignalTopicInfo::Get(topic);
  SignalNode::Ptr node = bus.rootNode;
  for (int i = 0; i < info.GetSegmentCount(); ++i) {
    SignalHelper::CheckSegmentValid(info.GetSegment(i), i, info.GetSegmentCount());
    node = node->GetOrAddChild(info.GetSegment(i));
  }
  node->Probe({refObj, isWeakRef, std::move(action)});
  if (destroyable) WatchDestruction(refObj, *destroyable, node);
}

}  // namespace

void SignalBus::Probe(std::string_view topic, const rt::Ref<Plainkit::IDestroyable>& refObj, SignalAction action) {
  ProbeInternal(topic, refObj.GetObject(), true, std::move(action));
}

void SignalBus::ProbeWeak(std::string_view topic, const rt::Ref<rt::Object>& refObj, SignalAction action) {
  ProbeInternal(topic, refObj, true, std::move(action));
}

void SignalBus::ProbeFast(std::string_view topic, const rt::Ref<rt::Object>& refObj, SignalAction action) {
  ProbeInternal(topic, refObj, false, std::move(action));
}

void SignalBus::UnProbe(const rt::Ref<Plainkit::IDestroyable>& refObj) {
  if (refObj.IsNull()) return;
  const Owner owner = refObj.GetObject();
  const auto known = bus.places.find(owner);
  if (known != bus.places.end()) std::exchange(known->second, {}).UnProbe(OwnedBy(owner));
}

void SignalBus::UnProbe(std::string_view topic, const rt::Ref<Plainkit::IDestroyable>& refObj) {
  if (!refObj.IsNull()) UnProbeByTopic(topic, OwnedBy(refObj.GetObject()));
}

void SignalBus::UnProbe(const SignalAction& action) {
  if (!action.GetDelegate().IsNull()) UnProbeEverywhere(Calling(action));
}

void SignalBus::UnProbe(std::string_view topic, const SignalAction& action) {
  if (!action.GetDelegate().IsNull()) UnProbeByTopic(topic, Calling(action));
}

void SignalBus::Purge() {
  std::vector<std::string> lines;  // logged afterwards: a listener of the log may use the bus
  UnProbeEverywhere([&](const SignalListener& listener) {
    if (listener.IsLive()) return false;
    rt::Ref<rt::Object> owner = listener.GetRefObj();
    lines.push_back(fmt::format("found invalid object: {}", owner.IsNull() ? "null" : owner->GetType().GetFullName()));
    return true;
  });
  DropPlacesOfTheDead();
  for (const std::string& line : lines) rt::Log(line);
}

static const rt::ModuleRelease release([](const rt::Module& module) {
  // A weak reference keeps the memory of an owner that is gone, and with it addresses of the owner's module.
  auto goes = [&](const Owner& owner) {
    rt::Ref<rt::Object> object = owner.Lock();
    return object.IsNull() || &object->GetType().GetModule() == &module;
  };
  UnProbeEverywhere([&](const SignalListener& listener) {
    return goes(listener.refObj) || &listener.action.GetDelegate().GetModule() == &module;
  });
  std::erase_if(bus.places, [&](const auto& entry) { return goes(entry.first); });
});

size_t SignalBus::CountNodes() { return bus.rootNode->CountDescendants(); }

void SignalBus::EmitInternal(std::string_view topic, const SignalPayload& payload) {
  if (topic.find('#') != topic.npos || topic.find('+') != topic.npos)
    throw rt::ArgumentException(fmt::format("topic: {} 包含不允许的通配符", topic));
  if (bus.emitLoopCount == kMaxEmitLoops) throw rt::StackOverflowException();
  struct Counted {
    Counted() { ++bus.emitLoopCount; }
    ~Counted() { --bus.emitLoopCount; }
  } counted;
  Deliver(SignalTopicInfo::Get(topic), payload);
}

void SignalBus::Deliver(const SignalTopicInfo& topic, const SignalPayload& payload) {
  // The nodes from `first` on have matched all segments so far.
  rt::PooledList<SignalNode::Ptr> frontier, hashes;
  frontier->push_back(bus.rootNode);
  size_t first = 0;
  for (int i = 0; i < topic.GetSegmentCount(); ++i) {
    std::string_view segment = topic.GetSegment(i);
    for (size_t end = frontier->size(); first < end; ++first) (*frontier)[first]->Match(segment, *frontier, *hashes);
  }
  frontier->insert(frontier->end(), hashes->begin(), hashes->end());
  for (const SignalNode::Ptr& node : std::span(*frontier).subspan(first)) {
    node->Emit(topic, payload);
    node->TrimNodes();
  }
}

}  // namespace Quillfox
