#pragma once

#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

/// One phone whose program can be started again and again.
class StoreFixture : public ::testing::Test {
 protected:
  /// Ends the program, starts it anew and runs the block in it.
  void afterRestart(const base::Block& block) {
    if (program) machine.kill(program);
    program = machine.start("phone");
    run([&] {
      platform::setRootFolder(root());
      base::shared<LoginDeployment>()->set(deployment);
      block();
    });
  }
  void run(const base::Block& block) { machine.call(program, block); }

  static AuthexPlatformInfo& info() { return *AuthexPlatformInfo::shared(); }
  QString root() const { return QString::fromStdString(folder.path()); }
  QString confPath(const QString& name) const {
    return root() + "/home/Library/AuthexConf/" + name;
  }

  static MemSig ticket(const QString& name, uint32_t appid) {
    MemSig sig;
    sig.sigName = name;
    sig.dwAppid = appid;
    sig.sig = "the ticket " + name.toUtf8();
    sig.sigKey = "0123456789abcdef";
    return sig;
  }

  base::testing::TempFolder folder;
  base::Deployment deployment;
  base::Simulation machine{1};
  base::Simulation::Program program;
};
