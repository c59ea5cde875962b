// links: Qt6::Widgets
//
// The plain limit of start_bench, which runs it: a Qt window that paints one line of text and ends.
#include <QApplication>
#include <QLabel>
#include <QTimer>
#include <cstdio>

namespace {

class Window final : public QLabel {
  void paintEvent(QPaintEvent* event) override {
    QLabel::paintEvent(event);
    QTimer::singleShot(0, [] {
      std::puts("painted");
      std::fflush(stdout);
      std::_Exit(0);
    });
  }
};

}  // namespace

int main(int argc, char** argv) {
  const QApplication application(argc, argv);
  Window window;
  window.setText("最近");
  window.resize(556, 990);
  window.show();
  return QApplication::exec();
}
