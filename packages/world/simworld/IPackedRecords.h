#pragma once
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"
#include "saving/stowbin-hybrid/scene-objects/SerializationHelper.h"

namespace Kestrum::Nimbo::SimWorld {

// The entries of a data pack: the fields of each component by its key.
using PackEntries = rt::OrderedMap<std::string, Stowbin::SceneObjectFormatting::DataMap>;

// Implemented by what holds records that authors write as content text. A game is shipped with them in the world's data
// pack: the packing tool loads the content, moves the records out of every component, and writes the content again. A
// component that is loaded without its records reads them from the pack, under the key that it kept.
class IPackedRecords : public virtual rt::Interface {
  RT_INTERFACE(IPackedRecords)
  // Adds the records' bytes to the pack, under the key and keys derived from it, and leaves the component with the key
  // and with the engine objects that the records refer to. Records stay where something is written in them that has no
  // binary form.
  virtual void MoveToPack(const std::string& key, PackEntries& pack) = 0;
};

// The name under which the world registers its data pack with StowbinDataLibraryMan.
inline constexpr const char* kDataPackLibrary = "$$SimWorldDataPackLibrary$$";

// Tells whether authors have set something in the records of a value that has no binary form.
bool HasTextOnlyMembers(const rt::Type& type, const void* value);
template <class T>
bool HasTextOnlyMembers(const T& value) {
  return HasTextOnlyMembers(rt::TypeOf<T>(), &value);
}

// The base of data assets that are a list of records. Authors write the list as content text, under that name. It can
// also stay with the asset in binary form.
template <class T>
class PackedListOwner : public virtual IPackedRecords, public rt::ISaveCallbacks {
 public:
  void BeforeSave() override {}
  void AfterLoad() override {
    if (!_records.empty() || !_serializeCtx) return;
    _serializeCtx->AfterDeserialize(static_cast<IPackedRecords&>(*this).AsObject(),
                                    [this](auto& context, rt::Object&, Stowbin::SerializerOptions& options) {
                                      context.DeserializeField(_records, _name, options);
                                    });
  }
  void MoveToPack(const std::string&, PackEntries&) override {
    if (HasTextOnlyMembers(_records)) return;
    if (!_serializeCtx) _serializeCtx = rt::New<Stowbin::SceneObjectFormatting::SelfSerializeContext>();
    _serializeCtx->BeforeSerialize(static_cast<IPackedRecords&>(*this).AsObject(),
                                   [this](auto& context, rt::Object&, Stowbin::SerializerOptions& options) {
                                     context.SerializeField(_records, _name, options);
                                   });
    _records.clear();
  }

 protected:
  explicit PackedListOwner(const char* name) : _name(name) {}

  std::vector<rt::Ref<T>> _records;  // empty while they are in the context
  rt::Ref<Stowbin::SceneObjectFormatting::SelfSerializeContext> _serializeCtx;

 private:
  const char* const _name;
};

// The base of those that keep their records in the data pack. The class names them, and lets this base see that:
//
//   template <class F>
//   void ForEachRecord(F visit) { visit(timers, "timers"); }
template <class TOwner>
class PackedOwner : public virtual IPackedRecords,
                    public rt::ISaveCallbacks,
                    public Stowbin::SceneObjectFormatting::ILibraryStowbinable {
 public:
  void BeforeSave() override {}
  std::string GetKey() const override { return _serializeCtx ? _serializeCtx->GetKey() : ""; }
  void UpdateKey(const std::string& baseKey) override {
    if (!_serializeCtx) _serializeCtx = rt::New<Stowbin::SceneObjectFormatting::LibrarySerializeContext>();
    _serializeCtx->SetKey(baseKey);
  }
  rt::Ref<Stowbin::SceneObjectFormatting::IStowbinDataLibrary> GetLibrary() override {
    rt::Ref<Stowbin::SceneObjectFormatting::IStowbinDataLibrary> library;
    Stowbin::SceneObjectFormatting::SerializationHelper::GetStowbinLibraryByName(library, kDataPackLibrary);
    return library;
  }

 protected:
  // Templates may be loaded before there is a world; their copies then fetch the records.
  bool CanReadRecords() const {
    return _serializeCtx && Stowbin::SceneObjectFormatting::StowbinDataLibraryMan::GetLibrary(kDataPackLibrary);
  }
  void ReadRecords() {
    _serializeCtx->AfterDeserialize(
        static_cast<TOwner&>(*this), [](auto& context, TOwner& owner, Stowbin::SerializerOptions& options) {
          owner.ForEachRecord([&](auto& record, const char* name) { context.DeserializeField(record, name, options); });
        });
  }
  void WriteRecords(const std::string& key, PackEntries& pack) {
    _serializeCtx->BeforeSerialize(
        static_cast<TOwner&>(*this), [](auto& context, TOwner& owner, Stowbin::SerializerOptions& options) {
          owner.ForEachRecord([&](auto& record, const char* name) { context.SerializeField(record, name, options); });
        });
    pack[key] = _serializeCtx->GetDataMap();
  }

  rt::Ref<Stowbin::SceneObjectFormatting::LibrarySerializeContext> _serializeCtx;
};

}  // namespace Kestrum::Nimbo::SimWorld
