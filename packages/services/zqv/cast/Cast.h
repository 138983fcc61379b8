#pragma once
#include <variant>

#include "engine/core/Enum.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services/zqv/Pending.h"

namespace ZQV {

// Messages between the app and the games, which come and go. Each caster is a channel: what is sent under a key reaches
// everybody who listens to it, a query is answered by the one processor of its key. Whoever belongs to a module that is
// marked dead hears nothing more.
//
//   Cast::GetDefault()->Add("video_start_play", {this, &Music::OnVideo});
//   Cast::TrySend("StoryCaster", StoryEvent::Quit);
//   auto answer = co_await caster->QueryAsync("ShowAdvert", token, request);
class Cast {
 public:
  static constexpr const char* DEFAULT_CASTER_NAME = "__Default__";

  // Text, or an enumeration value that stands for its name.
  class Key {
   public:
    Key(std::string text) : _text(std::move(text)) {}
    Key(const char* text) : _text(text) {}
    template <class E>
    requires std::is_enum_v<E> Key(E value) : _text(rt::EnumName(value)) {}
    const std::string& GetText() const { return _text; }

   private:
    std::string _text;
  };

  // What a listener does, with or without the data that was sent. Equal as delegates are.
  class Handler {
    using Plain = rt::Action<>;
    using WithData = rt::Action<const rt::Box&>;

   public:
    Handler() = default;
    template <class F>
    requires std::is_constructible_v<Plain, F> Handler(F call) : _call(Plain(std::move(call))) {}
    template <class F>
    requires(!std::is_constructible_v<Plain, F> && std::is_constructible_v<WithData, F>) Handler(F call)
        : _call(WithData(std::move(call))) {}
    // The target is a pointer, a Ref or a WeakRef.
    template <class T, class C>
    Handler(const T& target, void (C::*method)()) : _call(Plain(target, method)) {}
    template <class T, class C>
    Handler(const T& target, void (C::*method)(const rt::Box&)) : _call(WithData(target, method)) {}

    bool IsNull() const;
    bool operator==(const Handler&) const = default;
    // The number of the module that it belongs to, 0 for none.
    int32_t GetAssemblyHash() const;
    void Invoke(const rt::Box& data) const;
    std::string GetTypeName() const;

   private:
    std::variant<Plain, WithData> _call;
  };

  // How a query ended.
  class AnswerResult : public rt::Object {
    RT_OBJECT(AnswerResult)
    // Data that is no KSJsonObject becomes one; it then shares nothing with the original.
    explicit AnswerResult(bool success, const rt::Box& data = {}, std::exception_ptr exception = nullptr);
    bool GetSuccess() const { return _success; }
    const rt::Ref<::Kestrum::Brio::KSJsonObject>& GetData() const { return _data; }
    const std::exception_ptr& GetException() const { return _exception; }

   private:
    const bool _success;
    const rt::Ref<::Kestrum::Brio::KSJsonObject> _data;
    const std::exception_ptr _exception;
  };

  // The answer to a query, at once or later. The first result counts.
  class Answer : public Pending<IYieldableAndAwaitable> {
    RT_OBJECT(Answer)
    Answer() = default;
    explicit Answer(rt::Ref<AnswerResult> result) { SetResult(std::move(result)); }
    void SetResult(rt::Ref<AnswerResult> result) {
      End([&] { _rawResult = std::move(result); });
    }

    const rt::Ref<AnswerResult>& GetRawResult() const { return _rawResult; }
    // These return the outcome of the call. Until the call is done they return false and null.
    bool GetSuccess() const { return _rawResult && _rawResult->GetSuccess(); }
    rt::Ref<::Kestrum::Brio::KSJsonObject> GetResult() const { return _rawResult ? _rawResult->GetData() : nullptr; }
    std::exception_ptr GetException() const { return _rawResult ? _rawResult->GetException() : nullptr; }

   private:
    rt::Ref<AnswerResult> _rawResult;
  };

  class IQueryProcessor : public rt::Interface {
   public:
    RT_INTERFACE(IQueryProcessor)
    // Whether it answers QueryAsync and QueryCallback, or Query.
    virtual bool IsAsync() const = 0;
    virtual rt::Ref<Answer> Process(const rt::Ref<::Kestrum::Brio::KSJsonObject>& data,
                                    const rt::CancelToken& token) = 0;
  };

  class ICaster : public rt::Interface {
   public:
    RT_INTERFACE(ICaster)
    virtual const std::string& GetName() const = 0;
    // A handler listens to a key once, however often it is added.
    virtual void Add(const Key& key, const Handler& handler) = 0;
    virtual void Remove(const Key& key, const Handler& handler) = 0;
    virtual void Remove(const Key& key) = 0;
    // Whether anybody listens to the key. What a handler throws is logged.
    virtual bool Send(const Key& key, const rt::Box& data = {}) = 0;

    // Queries fail in their answer; only an empty key throws.
    virtual rt::Ref<Answer> Query(const Key& key, const rt::Box& data = {}) = 0;
    virtual rt::Task<rt::Ref<Answer>> QueryAsync(Key key, rt::CancelToken token, rt::Box data = {}) = 0;
    virtual void QueryCallback(const Key& key, rt::Action<const rt::Ref<Answer>&> callback,
                               const rt::Box& data = {}) = 0;
    // Registers the processor of a key's queries. A second one for the same key throws InvalidOperationException.
    virtual void AddQueryProcessor(const Key& key, rt::Ref<IQueryProcessor> processor) = 0;
    virtual void RemoveQueryProcessor(const Key& key) = 0;

    virtual void Purge() = 0;
    // Takes away what belongs to the module, or to any dead one.
    virtual void Clear(int32_t assemblyHash) = 0;
    virtual void ClearAll() = 0;
  };

  class ICasterFactory : public rt::Interface {
   public:
    RT_INTERFACE(ICasterFactory)
    virtual rt::Ref<ICaster> CreateInstance(const std::string& name) = 0;
  };

  static rt::Ref<ICaster> GetDefault() { return Get(DEFAULT_CASTER_NAME); }
  static rt::Ref<ICaster> Get(const std::string& name, bool autoCreate = true);
  static void Kill(const std::string& name);
  static void Kill(const rt::Ref<ICaster>& caster);

  // These change the handlers of a caster that exists; they make no caster.
  static void TryAdd(const std::string& casterName, const Key& key, const Handler& handler);
  static void TryRemove(const std::string& casterName, const Key& key, const Handler& handler);
  static void TryRemove(const std::string& casterName, const Key& key);
  static bool TrySend(const std::string& casterName, const Key& key, const rt::Box& data = {});

  // Before a module is unloaded, and after it was loaded. The number is rt::Module::GetHash().
  static void SetDead(int32_t assemblyHash, bool dead);
  static bool IsAlive(int32_t assemblyHash);

  static void SetCasterFactory(rt::Ref<ICasterFactory> factory);
  static void TrySetCasterFactory(rt::Ref<ICasterFactory> factory);
  static bool CheckInit();
  static void ClearEverything();
  static void PrintDebugInfo() {}
};

}  // namespace ZQV
