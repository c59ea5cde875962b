#include "sdk/login/store/AuthexErrInfo.h"

#include "sdk/login/store/log/AuthexLog.h"

QString AuthexErrInfo::description() const {
  return authexFormat("wErrorCode=%hu sErrorMsg=%@ sErrorAdd=%@ detailInfo=%@",
                      {wErrorCode, sErrorMsg, sErrorAdd, detailInfo.keys().join(',')});
}
