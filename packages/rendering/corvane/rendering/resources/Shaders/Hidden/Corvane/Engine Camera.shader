shader "Hidden/Corvane/Engine Camera"
include "Corvane/CopyColor.pass"
include "Corvane/CopyDepth.pass"
