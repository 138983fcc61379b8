#include "rendering/corvane/image-processing/ImageProcessor.h"

RT_CLASS(Corvane::Rendering::ImageProcessor, RT_BASES(rt::DataAsset), RT_FIELD(m_Actived));
RT_CLASS(Corvane::Rendering::ImageProcessor::SubConfig, RT_BASES(Corvane::Data::StateParameter), RT_FIELD(m_Actived));
RT_CLASS(Corvane::Rendering::ImageProcessing, RT_BASES(rt::Behaviour));
