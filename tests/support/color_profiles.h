// Colour profiles that differ visibly from the standard space, made with Little CMS.
#pragma once

#include <gtest/gtest.h>
#include <lcms2.h>

#include <string>

#include "tests/support/test_pictures.h"

// Takes over the handle that one of the makers below returned: once it is closed, only the file is
// left to work with, for instance as the input of embedProfile().
inline void saveAndClose(cmsHPROFILE profile, const std::string& path) {
  ASSERT_TRUE(cmsSaveProfileToFile(profile, path.c_str()));
  cmsCloseProfile(profile);
}

inline void embedProfile(const std::string& profile, const std::string& picture) {
  runTool({"exiftool", "-q", "-overwrite_original", "-ICC_Profile<=" + profile, picture});
}

// All three channels share one curve with a gamma of 1.8, so a channel value of 0.5 stands for
// about 0.29 of full light. The profile keeps its own copy, which is why the curve can be freed
// here.
inline cmsHPROFILE rgbProfile(const cmsCIExyYTRIPLE& primaries) {
  cmsToneCurve* curve = cmsBuildGamma(nullptr, 1.8);
  cmsToneCurve* curves[] = {curve, curve, curve};
  cmsHPROFILE profile = cmsCreateRGBProfile(cmsD50_xyY(), &primaries, curves);
  cmsFreeToneCurve(curve);
  return profile;
}

inline cmsHPROFILE wideProfile() { return rgbProfile({{0.68, 0.32, 1}, {0.2, 0.72, 1}, {0.14, 0.05, 1}}); }

inline cmsHPROFILE greyProfile() {
  cmsToneCurve* curve = cmsBuildGamma(nullptr, 1.4);
  cmsHPROFILE profile = cmsCreateGrayProfile(cmsD50_xyY(), curve);
  cmsFreeToneCurve(curve);
  return profile;
}

/// Each ink darkens and tints in its own way.
inline cmsHPROFILE inkProfile() {
  cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
  cmsSetDeviceClass(profile, cmsSigInputClass);
  cmsSetColorSpace(profile, cmsSigCmykData);
  cmsSetPCS(profile, cmsSigLabData);
  cmsSetProfileVersion(profile, 2.1);
  // Two grid points for each of four inks make 16 nodes; everything between them is interpolated.
  cmsStage* table = cmsStageAllocCLut16bit(nullptr, 2, 4, 3, nullptr);
  const auto sample = [](const cmsUInt16Number* ink, cmsUInt16Number* lab, void*) {
    // No ink gives 65000, nearly white. Full ink in all four gives 65000 - 10922 - 10922 - 5461 -
    // 32767 = 4928, so the 16-bit value never wraps below zero.
    lab[0] = 65000 - ink[0] / 6 - ink[1] / 6 - ink[2] / 12 - ink[3] / 2;
    // 32768 is the neutral middle of both colour axes, so bare paper has no tint.
    lab[1] = 32768 - ink[0] / 12 + ink[1] / 8;
    lab[2] = 32768 - ink[0] / 12 + ink[2] / 8;
    return 1;
  };
  cmsStageSampleCLut16bit(table, sample, nullptr, 0);
  cmsPipeline* steps = cmsPipelineAlloc(nullptr, 4, 3);
  // The pipeline owns the table from here on, and freeing the pipeline frees both.
  cmsPipelineInsertStage(steps, cmsAT_END, table);
  cmsWriteTag(profile, cmsSigAToB0Tag, steps);
  cmsPipelineFree(steps);
  return profile;
}
