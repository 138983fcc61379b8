#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "engine/core/Delegate.h"

// What the nodes of a save tree promise.
namespace Keelmoor {

class ISavable;
class SerializeContext;
class Serializer;
struct StoredPlace;

// Is given the node that changed and the name of its property. A collection gives its own id, which is the name of its
// owner's property.
using PropertyChangeEventHandler = rt::Action<rt::Ref<ISavable>, std::string_view>;

class IKmPropertyChanged : public virtual rt::Interface {
  RT_INTERFACE(IKmPropertyChanged)
  virtual void AddPropertyChanged(PropertyChangeEventHandler handler) = 0;
  virtual void RemovePropertyChanged(const PropertyChangeEventHandler& handler) = 0;
};

// A node of a save tree.
class ISavable : public virtual IKmPropertyChanged {
  RT_INTERFACE(ISavable)
  virtual rt::Ref<ISavable> GetKmParent() const = 0;
  // Returns the node's segment of the save path, empty while it has none.
  virtual const std::string& GetKmId() const = 0;
  // A record that hangs in a tree moves what is stored for it to the new id.
  virtual void SetKmId(std::string id) = 0;
  virtual bool GetIsDirty() const = 0;
  // The children of a collection follow a '/' in the save path, all others a '.'.
  virtual bool IsCollection() const { return false; }
  // The parent is not kept alive. A record whose parent changes becomes dirty, recursively.
  virtual void SetParent(rt::Ref<ISavable> parent) = 0;
  // With `recursively`, the flag is passed on to the members that are saved separately.
  virtual void SetDirty(bool dirty, bool recursively) = 0;
  // Returns the variable that says where a record still lies that has moved, until it is written at its new place. Null
  // for what does not move.
  virtual std::shared_ptr<const StoredPlace>* FormerPlace() { return nullptr; }
  // Has the node saved anew.
  virtual void Invalidate(bool recursively) = 0;
  virtual void BeforeSerialize(Serializer& serializer) = 0;
  // These two write and read the members that are saved separately; the context stands at the node.
  virtual void AfterSerialize(Serializer& serializer, SerializeContext& ctx) = 0;
  virtual void AfterDeserialize(Serializer& serializer, SerializeContext& ctx) = 0;
};

// An item whose index in its collection is stored with its record.
class ISaveWithOrder : public virtual rt::Interface {
  RT_INTERFACE(ISaveWithOrder)
  virtual int GetKmOrder() const = 0;
  virtual void SetKmOrder(int order) = 0;
};

// The top of a save tree.
class ISerializeRoot : public virtual rt::Interface {
  RT_INTERFACE(ISerializeRoot)
  virtual rt::Ref<Serializer> GetSerializer() const = 0;
};

// An observable collection, as the record that shares its container sees it.
template <class TCollection>
class ICollectionWrapper : public virtual rt::Interface {
 public:
  virtual rt::Ref<TCollection> RetrieveSource() const = 0;
  virtual void SwapSource(rt::Ref<TCollection> source) = 0;
};

// Marks for the descriptions of savable types. They only document: saving does not read them.
extern const rt::Tag SavableAttribute;         // on a class; with it may go the next two
extern const rt::Tag SerializeWithOrder;       // its objects keep a save order
extern const rt::Tag IsRootObject;             // it is the top of a tree
extern const rt::Tag SaveSeparatelyAttribute;  // on a member that has a record of its own
extern const rt::Tag PropertyNameAttribute;    // on a member; the text is the name that it is saved under
extern const rt::Tag IgnoreAttribute;          // on a member that is not saved

}  // namespace Keelmoor
