#pragma once
#include <map>

#include "world/simworld/Processors.h"
#include "world/simworld/serializing/DataBagData.h"

namespace Kestrum::Nimbo::SimWorld {

class DataBagManProcessor;

// Keeps a data bag loaded until it is disposed.
class DataBagRC : public rt::Object, public rt::IDisposable {
  RT_LOCAL_OBJECT(DataBagRC, rt::IDisposable)
  // The manager makes them; whoever has no bag makes an empty one.
  DataBagRC() = default;
  DataBagRC(rt::Ref<DataBagManProcessor> manager, rt::Ref<DataBagData> dataBag);
  // Returns none where there is no such bag, and after the end.
  const rt::Ref<DataBagData>& GetValue() const { return _dataBag; }
  void Dispose() override;

 protected:
  // One that nobody disposed is logged, and releases the bag at the main loop's next turn.
  ~DataBagRC() override;

 private:
  rt::WeakRef<DataBagManProcessor> _manager;
  rt::Ref<DataBagData> _dataBag;
};

// Loads data bags when somebody asks for them, shares each among all who do, and lets it go some seconds after the last
// one has. What was in it stays stored. Of the main thread.
//
//   auto bag = DataBagManProcessor::GetInstance()->GetDataBag("pet", true);
//   bag->GetValue()->GetRootEntityData();
//   bag->Dispose();
class DataBagManProcessor : public SingletonProcessor<DataBagManProcessor> {
  RT_OBJECT(DataBagManProcessor)
  static constexpr const char* FILENAME = "__databags__";
  DataBagManProcessor();

  // Half of it is the time between two looks at the bags. ArgumentOutOfRangeException for 0 and less, which also ends
  // those looks.
  float GetSecondsBeforeDeref() const { return _secondsBeforeDeref; }
  void SetSecondsBeforeDeref(float value);

  // Returns a reference without a value where the bag is not stored and is not to be made.
  rt::Ref<DataBagRC> GetDataBag(const std::string& id, bool createIfMissing);
  rt::Task<rt::Ref<DataBagRC>> GetDataBagAsync(std::string id, rt::CancelToken token, bool createIfMissing);
  // Hands the bag that the entity's configuration names to its persistence controller.
  rt::Ref<DataBagRC> LoadDataBag(const rt::Ref<SWEntity>& entity);

 protected:
  void OnDispose() override;

 private:
  friend class DataBagRC;
  struct DataBagRefInfo {
    rt::Ref<DataBagKeelmoor> bagKm;
    int refCount = 0;
    double derefTime = 0;  // when the bag may go, while nobody refers to it
  };

  // Returns none where there is no such bag.
  rt::Task<> LoadDataBagAsync(std::string id);
  bool Exists(const std::string& id);
  void Keep(const rt::Ref<DataBagKeelmoor>& km);
  rt::Ref<DataBagRC> MakeReference(const std::string& id);
  void RefDataBag(const std::string& id);
  void DerefDataBag(const std::string& id);
  void OnDeref();

  rt::Ref<SimWorldKmSerializer> _serializer;
  rt::Ref<TimeZoneMember> _tz;
  int _intervalId = 0;
  std::map<std::string, DataBagRefInfo> _loadedDataBags;
  std::map<std::string, rt::Task<>> _loads;  // under way
  float _secondsBeforeDeref = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
