// For tests of what a user answers, or what happens while a question is open.
#pragma once

#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"
#include "ui/dialogs/dialog.h"

/// Its questions show.
class ProgramWithUser : public TestProgram {
 public:
  ProgramWithUser() {
    ProductInfo product = testProductInfo();
    product.hasUI = true;
    updSetInfo(product);
  }
  ~ProgramWithUser() { updSetInfo(testProductInfo()); }
};

class GuiTestWithUser : public testing::Test, public ProgramWithUser {};
