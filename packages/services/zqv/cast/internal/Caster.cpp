/*
 * Delivers named events to lists of listeners and named requests to one processor per key. Add and
 * Remove keep the lists that Send walks, and a handler may change them while it is being called.
 * The public query calls end in one private Query, which gives the processor its data as JSON and
 * ties a pending answer to the caller's token and to the processor's stay in the map. Processors
 * leave their map before the answers they owe are ended, so whoever is told may ask again at once.
 */
#include <map>

#include "engine/core/LiveList.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Cast {
namespace Default {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonObject;

class Caster : public rt::Object, public ::ZQV::Cast::ICaster {
  using Key = ::ZQV::Cast::Key;
  using Handler = ::ZQV::Cast::Handler;
  using Answer = ::ZQV::Cast::Answer;
  using AnswerResult = ::ZQV::Cast::AnswerResult;
  using IQueryProcessor = ::ZQV::Cast::IQueryProcessor;

  RT_LOCAL_OBJECT(Caster, ::ZQV::Cast::ICaster)
  explicit Caster(std::string name) : _name(std::move(name)) {}

  const std::string& GetName() const override { return _name; }
  void Add(const Key& key, const Handler& handler) override {
    auto& listeners = m_EventInfos[key.GetText()];
    if (!listeners) listeners = std::make_shared<Listeners>();
    if (listeners->Find([&](const CasterInfo& info) { return info.handler == handler; })) return;
    listeners->Add({handler.GetAssemblyHash(), handler});
  }
  void Remove(const Key& key, const Handler& handler) override {
    if (const auto listeners = FindListeners(key.GetText()))
      listeners->Remove([&](const CasterInfo& info) { return info.handler == handler; });
    DropEmptyLists();
  }
  void Remove(const Key& key) override {
    // The entry leaves the map first: a handler added under this key from now on gets a new list,
    // which a send already under way does not see.
    if (const auto entry = m_EventInfos.extract(key.GetText())) entry.mapped()->Clear();
  }
  // True means that the key has listeners after the walk, not that one was called: a handler that
  // clears the caster makes its own send return false.
  bool Send(const Key& key, const rt::Box& data) override {
    const std::string text = key.GetText();
    const auto listeners = FindListeners(text);
    if (!listeners) return false;
    // Checked before the increment, so the count cannot wrap to 0. With 255 sends under way the
    // next one throws, into the guard around the handler that called it.
    if (m_InvokeCount == 255) throw rt::StackOverflowException("too many sends within each other on " + _name);
    // A handler may drop the last outside reference to this caster, whose members are still used
    // after the walk.
    rt::Ref<Caster> self(this);
    ++m_InvokeCount;
    listeners->ForEach(
        [&](const CasterInfo& info) {
          // Asked anew for each handler, since one called earlier in this send may have marked a
          // module dead. The guard keeps an exception from the remaining handlers and from the
          // decrement below.
          if (::ZQV::Cast::IsAlive(info.assemblyHash)) rt::Guarded([&] { info.handler.Invoke(data); });
          return true;
        },
        kMaxRounds);
    --m_InvokeCount;
    // Looks the key up again, because the list just walked may have left the map and another taken
    // its place.
    if (FindListeners(text)) return true;
    DropEmptyLists();
    return false;
  }

  rt::Ref<Answer> Query(const Key& key, const rt::Box& data) override { return Query(false, key.GetText(), data, {}); }
  rt::Task<rt::Ref<Answer>> QueryAsync(Key key, rt::CancelToken token, rt::Box data) override {
    rt::Ref<Answer> answer = Query(true, key.GetText(), data, token);
    co_await answer;
    co_return answer;
  }
  void QueryCallback(const Key& key, rt::Action<const rt::Ref<Answer>&> callback, const rt::Box& data) override {
    rt::Ref<Answer> answer = Query(true, key.GetText(), data, {});
    if (!callback) return;
    GeneralAwaiter(answer).OnCompleted([callback, answer = rt::WeakRef(answer)] { callback(answer.Lock()); });
  }
  void AddQueryProcessor(const Key& key, rt::Ref<IQueryProcessor> processor) override {
    if (m_QueryInfos.contains(key.GetText()))
      throw rt::InvalidOperationException("已经有名为" + key.GetText() + "的processor在之前注册了！");
    // Taken from the processor's own type, and before the move on the next line empties the
    // reference.
    int32_t hash = processor->AsObject().GetType().GetModule().GetHash();
    m_QueryInfos[key.GetText()] = {hash, std::move(processor)};
  }
  void RemoveQueryProcessor(const Key& key) override {
    EndProcessors([&](const auto& entry) { return entry.first == key.GetText(); });
  }

  void Purge() override { ClearAll(); }
  // Handlers of any module that is no longer alive go too, while processors are matched by the
  // given hash alone.
  void Clear(int32_t assemblyHash) override {
    // What dies may come back to this caster.
    for (const auto& [key, listeners] : std::map(m_EventInfos)) {
      listeners->Remove([&](const CasterInfo& info) {
        return info.assemblyHash == assemblyHash || !::ZQV::Cast::IsAlive(info.assemblyHash);
      });
    }
    DropEmptyLists();
    EndProcessors([&](const auto& entry) { return entry.second.assemblyHash == assemblyHash; });
  }
  void ClearAll() override {
    // The lists are emptied, not just dropped, because a running Send shares its list and would go
    // on calling the rest.
    for (const auto& [key, listeners] : std::exchange(m_EventInfos, {})) listeners->Clear();
    EndProcessors([](const auto&) { return true; });
  }
  // Everybody who listens and answers.
  std::string ToString() const override {
    std::string text = "Name: " + _name + "\n";
    text += rt::Format("QueryInfos: {0}\n", int64_t(m_QueryInfos.size()));
    for (auto& [key, info] : m_QueryInfos)
      text +=
          "QueryProcessor: " + key + " -> " + std::string(info.processor->AsObject().GetType().GetFullName()) + "\n";
    text += rt::Format("EventInfos: {0}\n", int64_t(m_EventInfos.size()));
    for (auto& [key, listeners] : m_EventInfos) {
      text += "EventProcessor: " + key + " -> \n";
      listeners->ForEach([&](const CasterInfo& info) {
        text += rt::Format("    {0}, {1}\n", info.assemblyHash, info.handler.GetTypeName());
        return true;
      });
    }
    return text;
  }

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
  std::shared_ptr<Listeners> FindListeners(const std::string& key) const {
    const auto found = m_EventInfos.find(key);
    return found == m_EventInfos.end() || found->second->IsEmpty() ? nullptr : found->second;
  }
  // Those that a send still walks take up who is added meanwhile.
  void DropEmptyLists() {
    // If a key's only handler removes itself and then adds another, the list is empty in between.
    // Dropping it there would make Add start a new list that the running send never reaches.
    std::erase_if(m_EventInfos, [](const auto& entry) { return entry.second->IsEmpty() && !entry.second->IsWalked(); });
  }
  // The predicate is asked first on the map and then on the copy, so it must give the same answer
  // both times.
  void EndProcessors(const std::function<bool(const QueryInfos::value_type&)>& matches) {
    // What dies may ask this caster, and so may whoever waits for an answer: first they all leave the map.
    const QueryInfos before = m_QueryInfos;
    std::erase_if(m_QueryInfos, matches);
    for (const auto& entry : before)
      if (matches(entry)) rt::Guarded([&] { entry.second.end->Cancel(); });
  }
  static rt::Ref<Answer> Fail(std::exception_ptr error = nullptr) {
    return rt::New<Answer>(rt::New<AnswerResult>(false, nullptr, error));
  }
  static std::exception_ptr Cancelled(const std::string& key) {
    return std::make_exception_ptr(rt::OperationCanceledException("名为" + key + "的请求token取消"));
  }
  rt::Ref<Answer> Query(bool isAsync, const std::string& key, const rt::Box& data, const rt::CancelToken& token) {
    // Comes before the other checks: a cancelled request fails the same way even when no processor
    // is registered.
    if (isAsync && token.IsCancelled()) return Fail(Cancelled(key));
    if (key.empty()) throw rt::ArgumentNullException("key");
    auto found = m_QueryInfos.find(key);
    if (found == m_QueryInfos.end()) {
      ::ZQV::Log::Info("未注册名为" + key + "请求处理对象。");
      return Fail();
    }
    // Both are copied out because Process may remove its own entry, after which found would
    // dangle.
    rt::Ref<IQueryProcessor> processor = found->second.processor;
    const rt::CancelToken end = found->second.end->GetToken();
    // A synchronous processor asked through QueryAsync gets the text 同步 and the hint Query; the
    // other way round it is 异步 and QueryAsync.
    if (processor->IsAsync() != isAsync) {
      const char* kind = isAsync ? "同步" : "异步";
      const char* other = isAsync ? "Query" : "QueryAsync";
      auto error =
          std::make_exception_ptr(rt::Exception("名为" + key + "的请求为" + kind + "方法，请改用" + other + "请求"));
      rt::LogException(error);
      return Fail(error);
    }

    rt::Ref<Answer> given;
    try {
      // Stays null for empty data. A value such as 5 is turned into text and read back, so that
      // the processor meets JSON whatever the caller passed.
      rt::Ref<KSJsonObject> json;
      if (data.Is<KSJsonObject>())
        json = data.Get<rt::Ref<KSJsonObject>>();
      else if (!data.IsEmpty())
        json = KSJson::Deserialize(KSJson::Serialize(data));
      given = processor->Process(json, token);
    } catch (...) {
      std::exception_ptr error = std::current_exception();
      if (!rt::IsError<rt::OperationCanceledException>(error)) rt::LogException(error);
      return Fail(error);
    }
    if (!given) return Fail();
    if (given->IsDone()) return given;

    // The caller's own: it ends with the token, and then keeps its result.
    auto answer = rt::New<Answer>();
    // given keeps this action, so a strong reference to given inside it would make a cycle.
    rt::Action<> pass = [answer, given = rt::WeakRef(given)] { answer->SetResult(given.Lock()->GetRawResult()); };
    given->AddComplete(pass);
    // Unhooks pass first, so a late result from the processor no longer reaches the answer. The
    // capture copies key, which is a reference to the caller's string.
    rt::Action<> cancel = [=] {
      given->RemoveComplete(pass);
      answer->SetResult(rt::New<AnswerResult>(false, nullptr, Cancelled(key)));
    };
    // Whichever token fires first ends the answer. Both registrations are withdrawn once it is
    // complete, so a token that lives long does not gather these closures.
    for (rt::CancelRegistration registration : {token.Register(cancel), end.Register(cancel)})
      answer->AddComplete([registration]() mutable { registration.Unregister(); });
    // The processor may have answered on another thread before it was listened to.
    if (given->IsDone()) pass();
    return answer;
  }

  // Handlers that always add another are called so many times in one send.
  static constexpr int kMaxRounds = 255;

  const std::string _name;
  uint8_t m_InvokeCount = 0;
  std::map<std::string, std::shared_ptr<Listeners>> m_EventInfos;
  QueryInfos m_QueryInfos;
};

class CasterFactory : public rt::Object, public ::ZQV::Cast::ICasterFactory {
  RT_LOCAL_OBJECT(CasterFactory, ::ZQV::Cast::ICasterFactory)
  rt::Ref<::ZQV::Cast::ICaster> CreateInstance(const std::string& name) override { return rt::New<Caster>(name); }
};

}  // namespace Default

struct Bootstrapper {
  static void Execute() { ::ZQV::Cast::TrySetCasterFactory(rt::New<Default::CasterFactory>()); }
};
// Being static, it hands the start and the reset to ModuleSteps while statics are initialized;
// nothing here calls them directly.
static const ModuleSteps steps("Cast", Bootstrapper::Execute, ::ZQV::Cast::ClearEverything);

}  // namespace ZQV::Impl::Cast
