shader "Hidden/Corvane/Copy Color"
include "Corvane/CopyColor.pass"
