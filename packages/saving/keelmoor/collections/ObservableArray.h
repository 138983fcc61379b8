#pragma once
#include "saving/keelmoor/collections/ObservableCollectionSavable.h"
#include "saving/keelmoor/collections/Sequence.h"

// Observable arrays: their elements can be replaced, and their length changes only with the source. The operations are
// those of Internal::Sequence.
namespace Keelmoor {

// Saved separately, every change rewrites the whole array as one record.
template <class T>
class ObservableArray : public Internal::Sequence<ObservableCollectionOf<T>, T, true> {
  RT_LOCAL_OBJECT(ObservableArray, ObservableCollection)
  // The source is shared with the caller, and may be absent.
  ObservableArray(std::string propName, rt::Ref<List<T>> src, bool saveSeparately)
      : ObservableArray::Sequence(std::move(propName), saveSeparately) {
    this->Adopt(std::move(src));
  }

 private:
  void TrySaveSeparatelyByEvent(Serializer& serializer, SerializeContext* ctx,
                                const typename ObservableArray::Change&) override {
    this->RunInContext(serializer, ctx, [content = this->GetContentFor(ctx)](Serializer& store, SerializeContext& at) {
      store.SaveArray(content, at);
    });
  }
};

// Saved separately, each element has a record of its own, named by its index. T is a Ref to a savable record.
template <class T>
class ObservableArraySavable final : public Internal::Sequence<ObservableCollectionSavable<T>, T, true> {
  RT_LOCAL_OBJECT(ObservableArraySavable, ObservableCollection)
  ObservableArraySavable(std::string propName, rt::Ref<List<T>> src, bool saveSeparately)
      : ObservableArraySavable::Sequence(std::move(propName), saveSeparately) {
    this->Adopt(std::move(src));
  }
};

}  // namespace Keelmoor
