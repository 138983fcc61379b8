#pragma once
#include <span>
#include <string>

#include "engine/core/Enum.h"

namespace Kestrum::Nimbo::SubAppSys {

class SubAppManagementData;

// High reads the sub-app's folder anew first. Low also passes over a folder that is being changed.
enum class CheckAccuracy : int32_t { Low = -1, Medium = 0, High = 1 };
RT_ENUM(CheckAccuracy, Low, Medium, High)

// Which segments count as a part of the whole sub-app.
enum class SegmentsDownloadPolicy : int32_t { None = 0, Minimal = 1, Optional = 2, All = 65535 };
RT_ENUM(SegmentsDownloadPolicy, None, Minimal, Optional, All)

// What of a record is read anew. The flags can be combined.
enum class RefreshFlag : int32_t {
  StructInfo = 1,
  IntegrityHash = 2,
  VersionInfo = 4,
  CheckEssentialFiles = 8,
  All = 255
};
RT_ENUM(RefreshFlag, StructInfo, IntegrityHash, VersionInfo, CheckEssentialFiles, All)
inline RefreshFlag operator|(RefreshFlag a, RefreshFlag b) { return RefreshFlag(int(a) | int(b)); }
inline bool Has(RefreshFlag flags, RefreshFlag flag) { return int(flags) & int(flag); }

// Judges what a sub-app's own files cannot tell, such as whether the server has something newer. Every record has
// checkers of its own.
class ISubAppInstallUpdateChecker : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppInstallUpdateChecker)
  // The record was read anew. The record keeps its checkers, so they keep no Ref to it.
  virtual void RefreshInfo(const rt::Ref<SubAppManagementData>& data, RefreshFlag flags) = 0;
  virtual bool IsInstalled(SegmentsDownloadPolicy policy, CheckAccuracy accuracy) = 0;
  // The answers come as the record and the checkers before see them; this one changes those that it knows better.
  virtual void IsInstalled(std::span<const std::string> segments, std::span<bool> answers, CheckAccuracy accuracy) = 0;
  virtual bool NeedsUpdate(SegmentsDownloadPolicy policy, CheckAccuracy accuracy) = 0;
  virtual void NeedsUpdate(std::span<const std::string> segments, std::span<bool> answers, CheckAccuracy accuracy) = 0;
};

}  // namespace Kestrum::Nimbo::SubAppSys
