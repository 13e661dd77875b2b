// A program that stalls on an error box.
#include <QApplication>
#include <QMessageBox>

int main(int argc, char** argv) {
  const QApplication application(argc, argv);
  QMessageBox::critical(nullptr, QStringLiteral("Backup"), QStringLiteral("Disk is full"));
}
