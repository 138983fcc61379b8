#include "services/zqv/cast/internal/Caster.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Cast {

RT_CLASS(Default::Caster, RT_BASES(ZQV::Cast::ICaster));
RT_CLASS(Default::CasterFactory, RT_BASES(ZQV::Cast::ICasterFactory));

struct Bootstrapper {
  static void Execute() { ::ZQV::Cast::TrySetCasterFactory(rt::New<Default::CasterFactory>()); }
};
static const ModuleSteps steps("Cast", Bootstrapper::Execute, ::ZQV::Cast::ClearEverything);

namespace Default {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonObject;
using AnswerResult = ::ZQV::Cast::AnswerResult;

// Handlers that always add another are called so many times in one send.
constexpr int kMaxRounds = 255;

void Caster::Add(const Key& key, const Handler& handler) {
  auto& listeners = m_EventInfos[key.GetText()];
  if (!listeners) listeners = std::make_shared<Listeners>();
  if (listeners->Find([&](const CasterInfo& info) { return info.handler == handler; })) return;
  listeners->Add({handler.GetAssemblyHash(), handler});
}

std::shared_ptr<Caster::Listeners> Caster::FindListeners(const std::string& key) const {
  const auto found = m_EventInfos.find(key);
  return found == m_EventInfos.end() || found->second->IsEmpty() ? nullptr : found->second;
}

void Caster::Remove(const Key& key, const Handler& handler) {
  if (const auto listeners = FindListeners(key.GetText()))
    listeners->Remove([&](const CasterInfo& info) { return info.handler == handler; });
  DropEmptyLists();
}

// Those that a send still walks take up who is added meanwhile.
void Caster::DropEmptyLists() {
  std::erase_if(m_EventInfos, [](const auto& entry) { return entry.second->IsEmpty() && !entry.second->IsWalked(); });
}

void Caster::Remove(const Key& key) {
  if (const auto entry = m_EventInfos.extract(key.GetText())) entry.mapped()->Clear();
}

bool Caster::Send(const Key& key, const rt::Box& data) {
  const std::string text = key.GetText();
  const auto listeners = FindListeners(text);
  if (!listeners) return false;
  if (m_InvokeCount == 255) throw rt::StackOverflowException("too many sends within each other on " + _name);
  rt::Ref<Caster> self(this);
  ++m_InvokeCount;
  listeners->ForEach(
      [&](const CasterInfo& info) {
        if (::ZQV::Cast::IsAlive(info.assemblyHash)) rt::Guarded([&] { info.handler.Invoke(data); });
        return true;
      },
      kMaxRounds);
  --m_InvokeCount;
  if (FindListeners(text)) return true;
  DropEmptyLists();
  return false;
}

namespace {
rt::Ref<::ZQV::Cast::Answer> Fail(std::exception_ptr error = nullptr) {
  return rt::New<::ZQV::Cast::Answer>(rt::New<AnswerResult>(false, nullptr, error));
}
std::exception_ptr Cancelled(const std::string& key) {
  return std::make_exception_ptr(rt::OperationCanceledException("名为" + key + "的请求token取消"));
}
}  // namespace

rt::Ref<Caster::Answer> Caster::Query(bool isAsync, const std::string& key, const rt::Box& data,
                                      const rt::CancelToken& token) {
  if (isAsync && token.IsCancelled()) return Fail(Cancelled(key));
  if (key.empty()) throw rt::ArgumentNullException("key");
  auto found = m_QueryInfos.find(key);
  if (found == m_QueryInfos.end()) {
    ::ZQV::Log::Info("未注册名为" + key + "请求处理对象。");
    return Fail();
  }
  rt::Ref<IQueryProcessor> processor = found->second.processor;
  const rt::CancelToken end = found->second.end->GetToken();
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
  rt::Action<> pass = [answer, given = rt::WeakRef(given)] { answer->SetResult(given.Lock()->GetRawResult()); };
  given->AddComplete(pass);
  rt::Action<> cancel = [=] {
    given->RemoveComplete(pass);
    answer->SetResult(rt::New<AnswerResult>(false, nullptr, Cancelled(key)));
  };
  for (rt::CancelRegistration registration : {token.Register(cancel), end.Register(cancel)})
    answer->AddComplete([registration]() mutable { registration.Unregister(); });
  // The processor may have answered on another thread before it was listened to.
  if (given->IsDone()) pass();
  return answer;
}

rt::Ref<Caster::Answer> Caster::Query(const Key& key, const rt::Box& data) {
  return Query(false, key.GetText(), data, {});
}

rt::Task<rt::Ref<Caster::Answer>> Caster::QueryAsync(Key key, rt::CancelToken token, rt::Box data) {
  rt::Ref<Answer> answer = Query(true, key.GetText(), data, token);
  co_await answer;
  co_return answer;
}

void Caster::QueryCallback(const Key& key, rt::Action<const rt::Ref<Answer>&> callback, const rt::Box& data) {
  rt::Ref<Answer> answer = Query(true, key.GetText(), data, {});
  if (!callback) return;
  GeneralAwaiter(answer).OnCompleted([callback, answer = rt::WeakRef(answer)] { callback(answer.Lock()); });
}

void Caster::AddQueryProcessor(const Key& key, rt::Ref<IQueryProcessor> processor) {
  if (m_QueryInfos.contains(key.GetText()))
    throw rt::InvalidOperationException("已经有名为" + key.GetText() + "的processor在之前注册了！");
  int32_t hash = processor->AsObject().GetType().GetModule().GetHash();
  m_QueryInfos[key.GetText()] = {hash, std::move(processor)};
}

void Caster::RemoveQueryProcessor(const Key& key) {
  EndProcessors([&](const auto& entry) { return entry.first == key.GetText(); });
}

void Caster::EndProcessors(const std::function<bool(const QueryInfos::value_type&)>& matches) {
  // What dies may ask this caster, and so may whoever waits for an answer: first they all leave the map.
  const QueryInfos before = m_QueryInfos;
  std::erase_if(m_QueryInfos, matches);
  for (const auto& entry : before)
    if (matches(entry)) rt::Guarded([&] { entry.second.end->Cancel(); });
}

void Caster::Clear(int32_t assemblyHash) {
  // What dies may come back to this caster.
  for (const auto& [key, listeners] : std::map(m_EventInfos)) {
    listeners->Remove([&](const CasterInfo& info) {
      return info.assemblyHash == assemblyHash || !::ZQV::Cast::IsAlive(info.assemblyHash);
    });
  }
  DropEmptyLists();
  EndProcessors([&](const auto& entry) { return entry.second.assemblyHash == assemblyHash; });
}

void Caster::ClearAll() {
  for (const auto& [key, listeners] : std::exchange(m_EventInfos, {})) listeners->Clear();
  EndProcessors([](const auto&) { return true; });
}

std::string Caster::ToString() const {
  std::string text = "Name: " + _name + "\n";
  text += rt::Format("QueryInfos: {0}\n", int64_t(m_QueryInfos.size()));
  for (auto& [key, info] : m_QueryInfos)
    text += "QueryProcessor: " + key + " -> " + std::string(info.processor->AsObject().GetType().GetFullName()) + "\n";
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

}  // namespace Default
}  // namespace ZQV::Impl::Cast
