// links: sdk_patch_engine
#include <QCoreApplication>
#include <cstdio>
#include <ctime>

#include "bench/Measure.h"
#include "platform/foundation/queues/MainQueue.h"
#include "sdk/patch/engine/Fixora.h"
#include "sdk/patch/runtime/ClassBuilder.h"

/// The start of the patch engine with its prelude, and a call of a registered method, unpatched and
/// patched, beside a plain virtual call.
namespace {

struct Cell {
  virtual ~Cell() = default;
  [[gnu::noipa]] virtual int height(int row) { return row; }
};

/// The best of five rounds.
template <class Call>
double nanosecondsEach(int count, const Call& call) {
  double best = 1e9;
  for (int round = roundsOr(5); round > 0; --round) {
    best = std::min(best, seconds([&] {
                      for (int row = 0; row < count; ++row) call(row);
                    }));
  }
  return best / count * 1e9;
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue main;
  const std::clock_t before = std::clock();
  const double start = seconds([] { Fixora::shareInstance()->startJTEngine(); });
  std::printf("engine and prelude  %.1f ms (%.1f ms of processor time)\n", start * 1e3,
              1e3 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC);

  patch::ClassBuilder<Cell>("Cell").replaceable<&Cell::height>("height:");
  const auto owner = std::make_shared<Cell>();
  Cell* volatile cell = owner.get();
  const auto plain = [&](int row) { return cell->height(row); };
  const auto registered = [&](int row) {
    return patch::send<&Cell::height>(
        *cell, [&] { return owner; }, row);
  };
  printRatio("registered call", "ns", nanosecondsEach(20'000'000, registered), "virtual call",
             nanosecondsEach(20'000'000, plain));

  Fixora::shareInstance()->addDEDaduvWithJScript(
      "defineClass('Cell', {height: function (row) { return row + 1 }})", true);
  if (registered(1) != 2) return 1;
  std::printf("patched call        %.0f ns\n", nanosecondsEach(2'000, registered));
  std::fflush(nullptr);
  std::_Exit(0);
}
