#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "base/Database.h"
#include "base/Simulation.h"
#include "sdk/cloud/net/testing/ScriptedContext.h"

namespace cloud::testing {

/// A simulated program with a ScriptedContext, as the base of a test's fixture.
class ScriptedPhone {
 public:
  ScriptedPhone() { restart(); }

  /// Runs the block in the program, and then all that follows from it.
  void run(base::Block block) {
    machine_.post(program_, std::move(block));
    machine_.run();
  }

  /// Memory is gone; the caches and the script stay.
  void restart() {
    if (program_) machine_.kill(program_);
    program_ = machine_.start("phone");
    run([this] {
      if (!context) context = std::make_shared<ScriptedContext>();
      context->serveThisProgram();
      registerContext(context);
    });
  }

  /// Delivers the held response with that index.
  void release(size_t index) {
    const base::Block response = context->held.at(index);
    context->held.erase(context->held.begin() + static_cast<long>(index));
    run(response);
  }

  /// Changes the one cache file behind its worker's back, to make reads or writes fail.
  void tamperWithCache(const std::string& sql) {
    for (const auto& file : std::filesystem::directory_iterator(context->getCachePath())) {
      if (file.path().extension() == ".db") base::Database(file.path()).execute(sql);
    }
  }

  std::shared_ptr<ScriptedContext> context;

 private:
  base::Simulation machine_{1};
  base::Simulation::Program program_;
};

}  // namespace cloud::testing
