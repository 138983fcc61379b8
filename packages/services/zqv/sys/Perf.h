#pragma once
#include <vector>

#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Sys::Perf::Nimbo {

using ::ZQV::Sys;

// Devices whose level is known, by model. It comes with the app as "Perf/Whitelist".
class Whitelist : public rt::Object {
  RT_OBJECT(Whitelist)
  std::vector<std::string> Poors, Averages, Goods;                 // exact names, asked first
  std::vector<std::string> PoorRegexs, AverageRegexs, GoodRegexs;  // that match anywhere in the name
  Sys::PerfLevel TryGetLevel(const std::string& deviceModel) const;
};

// One level for everything: Poor until it is evaluated or set.
class BasePerf : public rt::Object, public Sys::IPerf {
  RT_OBJECT(BasePerf)
  Sys::PerfLevel GetComputing() override { return GetOverall(); }
  Sys::PerfLevel GetGraphics() override { return GetOverall(); }
  Sys::PerfLevel GetIO() override { return GetOverall(); }
  Sys::PerfLevel GetMemory() override { return GetOverall(); }
  Sys::PerfLevel GetOverall() override;
  void SetPerfLevel(Sys::PerfLevel level) override;

 protected:
  void TryApplyWhitelist();
  Sys::PerfLevel m_PerfLevel = Sys::PerfLevel::Poor;
};

// By what the host says, else by the device's figures.
class AndroidPerf : public BasePerf {
  RT_OBJECT(AndroidPerf)
  void Evaluate() override;

 private:
  static Sys::PerfLevel RectifyPerfLevel();
};

// By the model's number.
class IPhonePerf : public BasePerf {
  RT_OBJECT(IPhonePerf)
  void Evaluate() override;
};

class DefaultPerf : public BasePerf {
  RT_OBJECT(DefaultPerf)
  void Evaluate() override { m_PerfLevel = Sys::PerfLevel::Average; }
};
class EditorPerf : public DefaultPerf {
  RT_OBJECT(EditorPerf)
};

}  // namespace ZQV::Impl::Sys::Perf::Nimbo
