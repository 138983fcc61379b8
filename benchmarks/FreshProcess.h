#pragma once

// Measures in a process of its own what costs more the first time: there nothing has been opened, compiled or loaded.
//
//   double OpenDevice() { Clock clock; rt::GraphicsDevice::Get(); return clock.GetSeconds(); }
//   const FreshProcess openDevice("OpenDevice", &OpenDevice);      at namespace scope
//   state.SetIterationTime(openDevice.Run());
class FreshProcess {
 public:
  FreshProcess(const char* name, double (*measure)());
  // Returns what `measure` returns there: the seconds that it has taken. 0 when the process has failed.
  double Run() const;
  // For main: measures and returns true when this is such a process.
  static bool Enter(int argc, char** argv);

 private:
  const char* _name;
  double (*_measure)();
  const FreshProcess* _next;
};
