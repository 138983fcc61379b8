/*
 * Describes the effect asset, its parameter group and the effect component to the engine, with
 * their active flags.
 */
#include "rendering/corvane/image-processing/ImageProcessor.h"

namespace Corvane::Rendering {

RT_CLASS(ImageProcessor, RT_BASES(rt::DataAsset), RT_FIELD(m_Actived));
RT_CLASS(ImageProcessor::SubConfig, RT_BASES(Data::StateParameter), RT_FIELD(m_Actived));
RT_CLASS(ImageProcessing, RT_BASES(rt::Behaviour));

}  // namespace Corvane::Rendering
