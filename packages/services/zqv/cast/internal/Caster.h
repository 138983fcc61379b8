/*
 * Declares the caster, which keeps listeners and one query processor for each key, and the factory
 * that makes casters by name. Add and Send share the lists in m_EventInfos, while the public query
 * calls meet in the private Query, which finds the processor in m_QueryInfos. The module hash kept
 * with each entry lets Clear take out what belongs to one module.
 */
#pragma once
#include <map>

#include "engine/core/LiveList.h"
#include "services/zqv/cast/Cast.h"

namespace ZQV::Impl::Cast::Default {

class Caster : public rt::Object, public ::ZQV::Cast::ICaster {
  using Key = ::ZQV::Cast::Key;
  using Handler = ::ZQV::Cast::Handler;
  using Answer = ::ZQV::Cast::Answer;
  using IQueryProcessor = ::ZQV::Cast::IQueryProcessor;

  RT_OBJECT(Caster)
  explicit Caster(std::string name) : _name(std::move(name)) {}

  const std::string& GetName() const override { return _name; }
  void Add(const Key& key, const Handler& handler) override;
  void Remove(const Key& key, const Handler& handler) override;
  void Remove(const Key& key) override;
  // Throws when 255 sends are already under way, and otherwise returns whether the key still has
  // listeners afterwards.
  bool Send(const Key& key, const rt::Box& data) override;

  rt::Ref<Answer> Query(const Key& key, const rt::Box& data) override;
  rt::Task<rt::Ref<Answer>> QueryAsync(Key key, rt::CancelToken token, rt::Box data) override;
  void QueryCallback(const Key& key, rt::Action<const rt::Ref<Answer>&> callback, const rt::Box& data) override;
  // One processor per key: a second one is refused with an exception until the first is removed.
  void AddQueryProcessor(const Key& key, rt::Ref<IQueryProcessor> processor) override;
  void RemoveQueryProcessor(const Key& key) override;

  void Purge() override { ClearAll(); }
  void Clear(int32_t assemblyHash) override;
  void ClearAll() override;
  // Everybody who listens and answers.
  std::string ToString() const override;

 private:
  struct CasterInfo {
    int32_t assemblyHash;
    Handler handler;
  };
  // Those of one key. A send holds the list that it began with, which ends when the key is removed.
  using Listeners = rt::LiveList<CasterInfo>;
  struct QueryInfo {
    int32_t assemblyHash;
    rt::Ref<IQueryProcessor> processor;
    // Ends the answers that it still owes when it goes.
    rt::Ref<rt::CancelSource> end = rt::New<rt::CancelSource>();
  };
  using QueryInfos = std::map<std::string, QueryInfo>;

  // Null where nobody listens.
  std::shared_ptr<Listeners> FindListeners(const std::string& key) const;
  void DropEmptyLists();
  // Takes the matching entries out of the map before it cancels what they owe, so matches must not
  // rely on the map.
  void EndProcessors(const std::function<bool(const QueryInfos::value_type&)>& matches);
  rt::Ref<Answer> Query(bool isAsync, const std::string& key, const rt::Box& data, const rt::CancelToken& token);

  const std::string _name;
  // Counts the sends within each other; Send stops at 255, before it could wrap.
  uint8_t m_InvokeCount = 0;
  std::map<std::string, std::shared_ptr<Listeners>> m_EventInfos;
  QueryInfos m_QueryInfos;
};

class CasterFactory : public rt::Object, public ::ZQV::Cast::ICasterFactory {
  RT_OBJECT(CasterFactory)
  rt::Ref<::ZQV::Cast::ICaster> CreateInstance(const std::string& name) override { return rt::New<Caster>(name); }
};

}  // namespace ZQV::Impl::Cast::Default
