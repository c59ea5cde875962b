#pragma once

#include <gtest/gtest.h>

#include "sdk/cloud/facade/testing/SdkPhone.h"
#include "sdk/cloud/net/testing/ScriptedContext.h"

/// The facade in front of a service that answers as the test says.
class Scripted : public ::testing::Test, public facade::testing::SdkPhone {
 protected:
  Scripted() {
    connect([this] { return service = std::make_shared<cloud::testing::ScriptedContext>(); });
  }

  /// Lets the held responses go, and all that follow.
  void release() {
    service->holding = false;
    run([this] { service->release(); });
  }

  template <class Request>
  Request lastRequest(uint32_t command) const {
    return service->bodyOf<Request>(service->sent.back(), command);
  }

  std::shared_ptr<cloud::testing::ScriptedContext> service;
};
