// A server and its clients on this machine. Needs no test framework, so benchmarks and fuzz targets can use it.
#pragma once

#include <functional>

#include "base/text/cxstring.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/target.h"
#include "interfaces/network/user_info.h"
#include "platform/com/com_object.h"

/// Makes a free port the configured one, and answers the address of a server on it.
CXString configureFreePort();

/// A process that starts loads the configuration anew: a second one calls this with the address that it is to serve.
void configurePortOf(const std::string& address);

/// Null when it cannot be started.
CInterfacePtr<IConnectionManager> startConnectionManager(bool serve);

CInterfacePtr<IUserInfo> newUser(const CXString& name, const CXString& password);

/// A sink that hands its messages to a function, and as a server object admits everybody.
class FunctionSink : public ComObject<IMessageSink, IUserAuthentication> {
 public:
  using Handler = std::function<HRESULT(int32_t code, IPack* request, IPack** reply)>;

  explicit FunctionSink(Handler handler) : handler_(std::move(handler)) {}

  HRESULT handleMessage(IUserInfo*, int32_t code, IPack* request, ITarget*, IPack** reply, IMessageSink**) override {
    return handler_(code, request, reply);
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT logIn(const CXString&, const CXString&, bool*) override { return S_OK; }

 private:
  Handler handler_;
};
