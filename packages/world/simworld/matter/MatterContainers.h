#pragma once
#include "world/simworld/automations/Automation.h"
#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/matter/MatterFilters.h"

// An entity can hold matter: a cup its tea, a shaker its salt. Each of its containers has whole units of one matter at
// a time. Authors list the containers in the entity's configuration:
//
//   _sections:
//     - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerGroupConf
//       containers:
//         - !Kestrum.Nimbo.SimWorld.Matters.MatterContainerConf
//           filter: !Kestrum.Nimbo.SimWorld.Matters.MatterFilterConf
//           capacity: 3
//           presenters:
//             - !Kestrum.Nimbo.SimWorld.Matters.SyncWithPropertyPresenter
//               amountPropName: Fill
namespace Kestrum::Nimbo::SimWorld::Matters {

class EntityMattersController;
class IMatterContainerPresenter;

class MatterContainerConf : public rt::Object {
  RT_OBJECT(MatterContainerConf)
  // What another matter does to a container that is not empty: it is turned away, or it takes the place of the first.
  enum class MixIdFillBehavior : int32_t { Reject = 0, Clear = 1 };
  RT_NESTED_ENUM(MixIdFillBehavior, Reject, Clear)
  using Actions = RecordList<rt::Ref<IEntityActionConf>>;

  // Says which matter is accepted. Required.
  rt::Ref<MatterFilterConf> filter;
  int32_t capacity = 1;
  // Not used: a new container is empty.
  RecordText predefinedMatterId;
  int32_t predefinedAmount = 0;
  MixIdFillBehavior mixIdFillBehavior = MixIdFillBehavior::Reject;
  // They show the content. Every change is told to them first.
  RecordList<rt::Ref<IMatterContainerPresenter>> presenters = std::vector<rt::Ref<IMatterContainerPresenter>>();
  Actions actionsOnMatterChange = Actions::value_type();
  Actions actionsOnAmountChange = Actions::value_type();
};

class MatterContainerGroupConf : public EntityConfCreateController<EntityMattersController>,
                                 public virtual IAfterSectionDataDriven {
  RT_OBJECT(MatterContainerGroupConf)
  // A container is named by its position here, also in saved data.
  RecordList<rt::Ref<MatterContainerConf>> containers = std::vector<rt::Ref<MatterContainerConf>>();

  // Gives the presenters their controllers.
  void AfterDataDriven(const rt::Ref<SWEntity>& entity) override;
};

// The content of a container at one moment.
struct MatterContainerInfo {
  RT_RECORD(MatterContainerInfo)
  MatterContainerInfo() = default;
  MatterContainerInfo(uint32_t instanceId, int32_t index, RecordText id, int32_t amount, int32_t capacity)
      : entityInstanceId(instanceId),
        matterId(std::move(id)),
        amount(amount),
        capacity(capacity),
        containerIndex(index) {}

  uint32_t entityInstanceId = 0;
  RecordText matterId;
  int32_t amount = 0;
  int32_t capacity = 0;
  int32_t containerIndex = 0;

  // There is no such container.
  bool GetIsEmpty() const { return entityInstanceId == 0; }
  bool operator==(const MatterContainerInfo&) const = default;
};

// The payload of the event "MatterChanged".
struct EntityMatterChangedSignal {
  RT_RECORD(EntityMatterChangedSignal)
  static constexpr std::string_view EVENT_NAME = "MatterChanged";
  enum class ChangeType : int32_t { Id = 0, Amount = 1 };
  RT_NESTED_ENUM(ChangeType, Id, Amount)

  int32_t slot = 0;  // the container's index
  ChangeType type = ChangeType::Id;
  RecordText idValue;       // the new id, of a change of the id
  int32_t amountValue = 0;  // the new amount, of a change of the amount
};

// What is saved of an entity's matter.
class MatterContainerData : public ObservableRecord {
  RT_OBJECT(MatterContainerData)
  // Absent or empty in an empty container.
  const RecordText& GetMatterId() const { return _matterId; }
  void SetMatterId(RecordText id) { SetValue(_matterId, std::move(id), "MatterId"); }
  int32_t GetAmount() const { return _amount; }
  void SetAmount(int32_t amount) { SetValue(_amount, amount, "Amount"); }

 private:
  RecordText _matterId;
  int32_t _amount = 0;
};

class MatterContainerSectionData : public ObservableRecord, public virtual IEntityDataSection {
  RT_OBJECT(MatterContainerSectionData)
  using List = Keelmoor::List<rt::Ref<MatterContainerData>>;
  using DataList = Keelmoor::ObservableListSavable<rt::Ref<MatterContainerData>>;
  // One item for each container, in their order. Returns none where the stored record has no list.
  rt::Ref<DataList> GetDataList() { return GetCollection(_dataList); }
  void SetDataList(rt::Ref<List> list) { SetCollection(_dataList, std::move(list)); }

 private:
  SavedCollection<DataList> _dataList{"DataList", false, rt::New<List>()};
};

// Fills and empties the containers of an entity. A change is stored, shown by the container's presenters, answered by
// its actions and signalled, and each of these may change a container again or destroy the entity. A fill of an empty
// container tells of the id and then of the amount; who takes the last unit, of the amount and then of the id. Both are
// changed by then, but presenters show what was in it until its id is told. Amounts are expected to be positive. There
// is nothing to fill or to take at an index without a container.
class EntityMattersController : public EntityControllerBase {
  RT_OBJECT(EntityMattersController)
  // Takes up the saved content, or begins with empty containers where there is none for just these containers.
  // NullReferenceException for an entity without containers or without data.
  explicit EntityMattersController(const rt::Ref<SWEntity>& entity);
  // Has the presenters show what was saved.
  void OnCompletelyInitialized() override;

  int32_t GetContainersCount() const { return static_cast<int32_t>(_combinedInfoList.size()); }
  MatterContainerInfo GetInfo(int32_t containerIndex) const;
  RecordText GetMatterId(int32_t containerIndex) const { return GetInfo(containerIndex).matterId; }

  // Returns how many units of the matter find room once so many of the present content are taken away.
  int64_t GetRoom(int32_t containerIndex, const RecordText& matterId, int32_t taken) const;
  // With `fullAmountFill`, either all of it goes in or nothing; but what takes another matter's place may be less.
  // NullReferenceException for a container without a filter.
  bool CanFill(int32_t containerIndex, const RecordText& matterId, int32_t amount, bool fullAmountFill) const;
  // Returns how much went in.
  int32_t TryFill(int32_t containerIndex, const RecordText& matterId, int32_t amount, bool fullAmountFill);

  // These return how much can be taken, or was. With `fullAmountDump`, that is all of it or nothing. Without a matter
  // id, any matter will do.
  int32_t CanDump(int32_t containerIndex, int32_t amount, bool fullAmountDump) const;
  int32_t CanDump(int32_t containerIndex, const RecordText& matterId, int32_t amount, bool fullAmountDump) const;
  int32_t TryDump(int32_t containerIndex, int32_t amount, bool fullAmountDump);
  int32_t TryDump(int32_t containerIndex, const RecordText& matterId, int32_t amount, bool fullAmountDump);

 private:
  // A container with its content.
  class DataModel {
   public:
    DataModel(const rt::Ref<SWEntity>& entity, int32_t index, rt::Ref<MatterContainerConf> conf,
              rt::Ref<MatterContainerData> data);
    const MatterContainerConf& GetConf() const { return *_conf; }
    const RecordText& GetMatterId() const;
    int32_t GetAmount() const;
    // All is in place before anybody hears of it.
    void SetContent(RecordText id, int32_t amount);
    MatterContainerInfo ToInfo() const;
    void UpdatePresenters(const rt::Ref<SWEntity>& entity, const MatterContainerInfo& shown) const;

   private:
    // Tells the world about a change, as long as the entity lives.
    void Announce(const MatterContainerInfo& shown, const MatterContainerConf::Actions& actions,
                  EntityMatterChangedSignal signal) const;

    int32_t _index;
    rt::WeakRef<SWEntity> _ent;
    uint32_t _instanceId;
    rt::Ref<MatterContainerConf> _conf;
    rt::Ref<MatterContainerData> _data;
  };

  // Returns null for an index without a container.
  const DataModel* Find(int32_t containerIndex) const;
  DataModel* Find(int32_t containerIndex);
  static int64_t GetRoom(const DataModel& container, const RecordText& matterId, int32_t amount, bool needsFillAll,
                         int32_t taken = 0);
  static bool Gives(const DataModel& container, const RecordText& matterId, int32_t amount, bool fullAmountDump);

  std::vector<DataModel> _combinedInfoList;  // does not change
};

namespace MatterContainerExtensions {
// Returns the position of that very record among the containers, or -1.
int32_t GetMatterContainerIndex(const rt::Ref<EntityConf>& entityConf, const rt::Ref<MatterContainerConf>& container);
int32_t GetMatterContainerIndex(const rt::Ref<SWEntity>& entity, const rt::Ref<MatterContainerConf>& container);
// Returns none where there is no such container.
rt::Ref<MatterContainerConf> GetMatterContainer(const rt::Ref<EntityConf>& entityConf, int32_t containerIndex);
rt::Ref<MatterContainerConf> GetMatterContainer(const rt::Ref<SWEntity>& entity, int32_t containerIndex);
}  // namespace MatterContainerExtensions

}  // namespace Kestrum::Nimbo::SimWorld::Matters
