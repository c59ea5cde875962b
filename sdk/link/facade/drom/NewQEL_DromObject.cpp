#include "sdk/link/facade/drom/NewQEL_DromObject.h"

#include "base/Log.h"
#include "sdk/link/facade/drom/NewQEL_DromStreams.h"

QByteArray NewQEL_DromObject::toData() const {
  try {
    NewQEL_DromOutputStream stream;
    stream.writeRecord(*this);
    return stream.data();
  } catch (const DROM_ERROR& error) {
    base::logWarning("QEL", recordTable().name() + ": " + error.what());
    return {};
  }
}

bool NewQEL_DromObject::fromData(const QByteArray& data) {
  try {
    NewQEL_DromInputStream(data).readRecord(*this);
    return true;
  } catch (const DROM_ERROR& error) {
    base::logWarning("QEL", recordTable().name() + ": " + error.what());
    return false;
  }
}
