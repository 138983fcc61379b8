#pragma once
#include "services/zqv/save/Save.h"

namespace ZQV::Impl::Save {

// A region whose content goes to a file and comes from one.
class IFileBasedRegion : public virtual ::ZQV::Save::IRegion {
 public:
  RT_INTERFACE(IFileBasedRegion)
  virtual const std::string& GetAppId() const = 0;  // empty for a region without app
  virtual const std::string& GetKey() const = 0;    // its name
  // Both close the stream. Content that cannot be read throws and leaves the region empty.
  virtual void WriteTo(const rt::Ref<rt::Stream>& stream) = 0;
  virtual void ReadFrom(const rt::Ref<rt::Stream>& stream) = 0;
  virtual void Clear() = 0;
  // Takes over what another region has read, under what was changed here since the last read or write.
  virtual void LayOver(const rt::Ref<IFileBasedRegion>& stored) = 0;
  // Makes plain JSON of the values whose types are of a game's module. They would hold its code, and mean nothing to
  // the game's next life.
  virtual void MakePlain(const rt::Module& module) = 0;
  virtual bool GetChanged() const = 0;
  virtual void SetChanged(bool value) = 0;
  // It has been written.
  virtual void ResetChangeState() = 0;
};

}  // namespace ZQV::Impl::Save
