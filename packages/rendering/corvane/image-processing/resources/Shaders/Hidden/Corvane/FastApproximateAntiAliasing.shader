shader "Hidden/Corvane/FastApproximateAntiAliasing"
include "Corvane/FastApproximateAntiAliasing.pass"
