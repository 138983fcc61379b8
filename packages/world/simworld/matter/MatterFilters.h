#pragma once
#include "engine/core/Describe.h"
#include "engine/core/Enum.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/automations/FilterRules.h"

// Matter is what entities hold in containers, by id and amount. Filters pick kinds of it out.
namespace Kestrum::Nimbo::SimWorld::Matters {

class MatterConf;

// Knows every kind of matter. The world's one is SimWorldMan::GetMatterProvider().
class IMatterProvider : public virtual rt::Interface {
  RT_INTERFACE(IMatterProvider)
  // Returns none for an unknown id.
  virtual rt::Ref<MatterConf> GetInfo(const RecordText& matterId) const = 0;
};

// A union, to which games can add rules of their own.
class IMatterFilterRule : public virtual rt::Interface {
  RT_INTERFACE(IMatterFilterRule)
  virtual bool Filter(const rt::Ref<MatterConf>& matterRegistryInfo) const = 0;
};

class MatterFilterConf : public rt::Object {
  RT_OBJECT(MatterFilterConf)
  enum class Mode : int32_t { All = 0, Any = 1 };
  RT_NESTED_ENUM(Mode, All, Any)

  RecordList<rt::Ref<IMatterFilterRule>> rules = std::vector<rt::Ref<IMatterFilterRule>>();
  Mode mode = Mode::All;
  bool invertResult = false;

  // Matter that the world's provider does not know never passes, inverted or not. NotSupportedException for an unknown
  // mode, NullReferenceException without a provider.
  bool Filter(const RecordText& matterId) const;
};

// A rule that looks at one thing about the matter. It must be among those to include, if there are any, and not among
// those to exclude.
template <class T>
class IncludeExcludeFilterBase : public rt::Object, public virtual IMatterFilterRule {
 public:
  RecordList<T> toInclude;
  RecordList<T> toExclude;

  bool Filter(const rt::Ref<MatterConf>& matterRegistryInfo) const final {
    T data = GetData(matterRegistryInfo);
    return IsWanted(toInclude, toExclude, [&](const std::vector<T>& list) { return Compare(list, data); });
  }
  RT_TEMPLATE_OBJECT(IncludeExcludeFilterBase, RT_BASES(IMatterFilterRule),
                     STOWBIN_FIELD(0, toInclude).With(Stowbin::Array), STOWBIN_FIELD(1, toExclude).With(Stowbin::Array))

 protected:
  virtual T GetData(const rt::Ref<MatterConf>& matterConf) const = 0;
  // Tells whether the list contains the item.
  virtual bool Compare(const std::vector<T>& list, const T& item) const = 0;
};

// Pays no regard to letter case.
class IncludeExcludeFilterString : public IncludeExcludeFilterBase<RecordText> {
  RT_OBJECT(IncludeExcludeFilterString)
 protected:
  bool Compare(const std::vector<RecordText>& list, const RecordText& item) const override;
};

class FilterByMatterId : public IncludeExcludeFilterString {
  RT_OBJECT(FilterByMatterId)
 protected:
  RecordText GetData(const rt::Ref<MatterConf>& matterConf) const override;
};

class FilterByMatterType : public IncludeExcludeFilterString {
  RT_OBJECT(FilterByMatterType)
 protected:
  RecordText GetData(const rt::Ref<MatterConf>& matterConf) const override;
};

}  // namespace Kestrum::Nimbo::SimWorld::Matters
