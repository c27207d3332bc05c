// A worker like PictaraTool that also has the sample converter, and the sample server.
#include "base/com/registry.h"
#include "base/product/product_info.h"
#include "base/runtime/runtime.h"
#include "cataloging/workers/cataloger_client.h"
#include "model/session/pictara.h"
#include "tests/workers/sample_server.h"

int main(int argc, char** argv) {
  ProductInfo product;
  product.setName("Folionix");
  updSetInfo(product);
  const Runtime runtime;
  if (argc != 7 || !comregRegisterModule(SAMPLE_CONVERTER) || !CPictara::initModule()) return EXIT_FAILURE;
  installSampleServer();
  if (CCatalogerClient client; client.initialize(std::stoi(argv[2]), std::stoi(argv[4]), std::stoi(argv[6]))) {
    client.mainLoop();
  }
  CPictara::exitModule();
}
