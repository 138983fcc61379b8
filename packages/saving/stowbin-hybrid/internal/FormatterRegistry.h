#pragma once
#include <atomic>

#include "saving/stowbin-hybrid/internal/Formatter.h"

namespace Stowbin::Internal {

class UnionFormatter;

// Makes each type's formatter when it is first asked for, on any thread. Those of the platform's types last as long as
// the process; those of a code module's types, and the members of unions, only while a Use lives.
class FormatterRegistry {
 public:
  // Keeps changes away while it lives. Any number of threads may have one, and one thread several.
  class Use {
   public:
    explicit Use(bool needed = true) : _needed(needed) {
      if (_needed) Begin();
    }
    ~Use() {
      if (_needed) End();
    }
    Use(const Use&) = delete;

   private:
    static void Begin();
    static void End();
    bool _needed;
  };
  // Waits until no Use is left, and keeps new ones waiting. InvalidOperationException on a thread that has one itself.
  class Change {
   public:
    Change();
    ~Change();
    Change(const Change&) = delete;
  };

  // A type without a binary form gets a formatter that fails when it meets a value.
  static const Formatter& Get(const rt::Type& type);
  // The formatter for variables that are declared as a Ref to this class or interface.
  static const ClassFormatter& GetForClass(const rt::Type& type);
  // The formatter of the class's own members. It differs from the former for a class that is also the base of a union.
  static const ClassFormatter& GetForRecord(const rt::Type& type);
  // Returns the formatter of a union type, or null for a type that is no union.
  static UnionFormatter* FindUnion(const rt::Type& type);

  // Drops the formatters of the module's types, and those types from all unions; null stands for all code modules.
  static void ForgetModules(const rt::Module* module);
  // Leaves every union with the members that its marks give it.
  static void ResetUnions();
};

// The formatter of a type that may contain its own container, looked up when a value needs it.
template <class F, const F& (*Find)(const rt::Type&)>
class Lazy {
 public:
  explicit Lazy(const rt::Type& type) : _type(type) {}
  const F& Get() const {
    const F* formatter = _formatter.load(std::memory_order_acquire);
    if (!formatter) _formatter.store(formatter = &Find(_type), std::memory_order_release);
    return *formatter;
  }

 private:
  const rt::Type& _type;
  mutable std::atomic<const F*> _formatter{nullptr};
};
using LazyFormatter = Lazy<Formatter, &FormatterRegistry::Get>;
using LazyClassFormatter = Lazy<ClassFormatter, &FormatterRegistry::GetForClass>;

}  // namespace Stowbin::Internal
