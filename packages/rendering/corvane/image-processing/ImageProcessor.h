#pragma once
#include "engine/scene/Behaviour.h"
#include "rendering/corvane/data/StateParameter.h"
#include "rendering/corvane/image-processing/IImageProcessing.h"

// The two ways to give a camera an effect: an asset in its ImageProcessorGroup, or a component beside it, which takes
// the place of the asset for the same effect. Both copy their settings into an implementation before each use.
namespace Corvane::Rendering {

// What the asset and the component have in common. `Base` is the engine's class for either.
template <class Base>
class ImageProcessingOwner : public Base, public ::Ruvik::IImageProcessing {
 public:
  PRIORITYS GetPriority() final { return GetImplement().GetPriority(); }
  bool Initialize(::Ruvik::IRuvikGraphics& graphics) final {
    if (!IsSwitchedOn()) return false;
    SetupImplement();
    return GetImplement().Initialize(graphics);
  }
  void Execute(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) final {
    GetImplement().Execute(graphics, source, destination, descriptor);
  }
  void Dispose() final { GetImplement().Dispose(); }

 protected:
  virtual void SetupImplement() {}
  virtual IImageProcessing& GetImplement() = 0;
  void OnDisabled() override { Dispose(); }

 private:
  virtual bool IsSwitchedOn() const = 0;
};

class ImageProcessor : public ImageProcessingOwner<rt::DataAsset> {
  RT_OBJECT(ImageProcessor)
  // Parameters that are switched together: they apply only while the group is active and its flag is set.
  class SubConfig : public Data::StateParameter {
   public:
    RT_RECORD(SubConfig)
    bool GetActived() const { return m_Actived; }
    void SetActived(bool actived) { m_Actived = actived; }
    bool GetState() const override { return m_Actived && m_State; }

   private:
    bool m_Actived = false;
  };

  bool GetActived() const { return m_Actived; }
  void SetActived(bool actived) { m_Actived = actived; }

 private:
  bool IsSwitchedOn() const final { return m_Actived; }
  bool m_Actived = true;
};

class ImageProcessing : public ImageProcessingOwner<rt::Behaviour> {
  RT_OBJECT(ImageProcessing)

 private:
  bool IsSwitchedOn() const final { return GetEnabled(); }
};

}  // namespace Corvane::Rendering
