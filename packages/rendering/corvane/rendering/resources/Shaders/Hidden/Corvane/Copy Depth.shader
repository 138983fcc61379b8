shader "Hidden/Corvane/Copy Depth"
include "Corvane/CopyDepth.pass"
