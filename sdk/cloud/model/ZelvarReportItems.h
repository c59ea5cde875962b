#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

// The rows of the statistics tables. Fields are sent in the order in which they stand here. Any
// thread.

/// Table 39: who uses which build on which device.
class ZelvarReport39Item : public ZelvarModel {
  ZELVAR_MODEL(ZelvarReport39Item, ZelvarModel);
  ZELVAR_FIELD(int64_t, uin, setUin);
  ZELVAR_FIELD(int64_t, app_id, setApp_id);
  ZELVAR_FIELD(int64_t, channel_id, setChannel_id);
  ZELVAR_FIELD(int64_t, platform, setPlatform);
  ZELVAR_FIELD(QString, platform_version, setPlatform_version);
  ZELVAR_FIELD(QString, dev_id, setDev_id);
  ZELVAR_FIELD(QString, zelvar_version, setZelvar_version);
  ZELVAR_FIELD(int64_t, net_type, setNet_type);
  ZELVAR_FIELD(int64_t, intext_1, setIntext_1);
  ZELVAR_FIELD(int64_t, intext_2, setIntext_2);
  ZELVAR_FIELD(int64_t, intext_3, setIntext_3);
  ZELVAR_FIELD(QString, stringext_4, setStringext_4);
  ZELVAR_FIELD(QString, stringext_5, setStringext_5);
  ZELVAR_FIELD(QString, stringext_6, setStringext_6);
  ZELVAR_FIELD(QString, web_referer, setWeb_referer);
};

/// Table 40: an action of the user.
class ZelvarReport40Item : public ZelvarModel {
  ZELVAR_MODEL(ZelvarReport40Item, ZelvarModel);
  ZELVAR_FIELD(int64_t, uin, setUin);
  ZELVAR_FIELD(int64_t, app_id, setApp_id);
  ZELVAR_FIELD(int64_t, channel_id, setChannel_id);
  ZELVAR_FIELD(int64_t, net_type, setNet_type);
  ZELVAR_FIELD(int64_t, platform, setPlatform);
  ZELVAR_FIELD(QString, platform_version, setPlatform_version);
  ZELVAR_FIELD(QString, dev_id, setDev_id);
  ZELVAR_FIELD(QString, zelvar_version, setZelvar_version);
  ZELVAR_FIELD(int64_t, actiontype_id, setActiontype_id);
  ZELVAR_FIELD(int64_t, subactiontype_id, setSubactiontype_id);
  ZELVAR_FIELD(int64_t, thractiontype_id, setThractiontype_id);
  ZELVAR_FIELD(int64_t, intext_1, setIntext_1);
  ZELVAR_FIELD(int64_t, intext_2, setIntext_2);
  ZELVAR_FIELD(int64_t, intext_3, setIntext_3);
  ZELVAR_FIELD(QString, stringext_4, setStringext_4);
  ZELVAR_FIELD(QString, stringext_5, setStringext_5);
  ZELVAR_FIELD(QString, stringext_6, setStringext_6);
  ZELVAR_FIELD(QString, web_referer, setWeb_referer);
};

/// Table 41: a transfer and what came of it.
class ZelvarReport41Item : public ZelvarModel {
  ZELVAR_MODEL(ZelvarReport41Item, ZelvarModel);
  ZELVAR_FIELD(int64_t, uin, setUin);
  ZELVAR_FIELD(int64_t, app_id, setApp_id);
  ZELVAR_FIELD(int64_t, channel_id, setChannel_id);
  ZELVAR_FIELD(int64_t, module_id, setModule_id);
  ZELVAR_FIELD(int64_t, platform, setPlatform);
  ZELVAR_FIELD(QString, platform_version, setPlatform_version);
  ZELVAR_FIELD(QString, dev_id, setDev_id);
  ZELVAR_FIELD(QString, zelvar_version, setZelvar_version);
  ZELVAR_FIELD(int64_t, actiontype_id, setActiontype_id);
  ZELVAR_FIELD(int64_t, subactiontype_id, setSubactiontype_id);
  ZELVAR_FIELD(int64_t, thractiontype_id, setThractiontype_id);
  ZELVAR_FIELD(int64_t, item_type, setItem_type);
  ZELVAR_FIELD(int64_t, result_flag, setResult_flag);
  ZELVAR_FIELD(int64_t, secondupload_flag, setSecondupload_flag);
  ZELVAR_FIELD(QString, batch_id, setBatch_id);
  ZELVAR_FIELD(QString, package_id, setPackage_id);
  ZELVAR_FIELD(int64_t, net_type, setNet_type);
  ZELVAR_FIELD(QString, file_name, setFile_name);
  ZELVAR_FIELD(QString, file_extension, setFile_extension);
  ZELVAR_FIELD(QString, file_id, setFile_id);
  ZELVAR_FIELD(int64_t, file_speed, setFile_speed);
  ZELVAR_FIELD(int64_t, file_size, setFile_size);
  ZELVAR_FIELD(QString, file_info, setFile_info);
  ZELVAR_FIELD(int64_t, thirdparty_result, setThirdparty_result);
  ZELVAR_FIELD(int64_t, op_time, setOp_time);
  ZELVAR_FIELD(int64_t, intext_1, setIntext_1);
  ZELVAR_FIELD(int64_t, intext_2, setIntext_2);
  ZELVAR_FIELD(int64_t, intext_3, setIntext_3);
  ZELVAR_FIELD(int64_t, intext_4, setIntext_4);
  ZELVAR_FIELD(int64_t, intext_5, setIntext_5);
  ZELVAR_FIELD(int64_t, intext_6, setIntext_6);
  ZELVAR_FIELD(QString, stringext_7, setStringext_7);
  ZELVAR_FIELD(QString, stringext_8, setStringext_8);
  ZELVAR_FIELD(QString, stringext_9, setStringext_9);
  ZELVAR_FIELD(QString, stringext_10, setStringext_10);
  ZELVAR_FIELD(QString, stringext_11, setStringext_11);
  ZELVAR_FIELD(QString, stringext_12, setStringext_12);
  ZELVAR_FIELD(int64_t, intext_13, setIntext_13);
  ZELVAR_FIELD(int64_t, intext_14, setIntext_14);
  ZELVAR_FIELD(int64_t, intext_15, setIntext_15);
  ZELVAR_FIELD(int64_t, intext_16, setIntext_16);
  ZELVAR_FIELD(int64_t, intext_17, setIntext_17);
  ZELVAR_FIELD(int64_t, intext_18, setIntext_18);
  ZELVAR_FIELD(QString, stringext_19, setStringext_19);
  ZELVAR_FIELD(QString, stringext_20, setStringext_20);
  ZELVAR_FIELD(QString, stringext_21, setStringext_21);
  ZELVAR_FIELD(QString, stringext_22, setStringext_22);
  ZELVAR_FIELD(QString, stringext_23, setStringext_23);
  ZELVAR_FIELD(QString, stringext_24, setStringext_24);
  ZELVAR_FIELD(QString, web_referer, setWeb_referer);
};

/// How one command went.
class ZelvarReportMMItem : public ZelvarModel {
  ZELVAR_MODEL(ZelvarReportMMItem, ZelvarModel);
  ZELVAR_FIELD(int64_t, uin, setUin);
  ZELVAR_FIELD(QString, device, setDevice);
  ZELVAR_FIELD(QString, releaseversion, setReleaseversion);
  ZELVAR_FIELD(QString, deviceinfo, setDeviceinfo);
  ZELVAR_FIELD(int64_t, commandid, setCommandid);
  ZELVAR_FIELD(int64_t, resultcode, setResultcode);
  ZELVAR_FIELD(int64_t, net_type, setNet_type);
  ZELVAR_FIELD(int64_t, file_speed, setFile_speed);
  ZELVAR_FIELD(int64_t, file_size, setFile_size);
  ZELVAR_FIELD(int64_t, stime, setStime);
  ZELVAR_FIELD(int64_t, tmcost, setTmcost);
  ZELVAR_FIELD(int64_t, reqsize, setReqsize);
  ZELVAR_FIELD(int64_t, rspsize, setRspsize);
  ZELVAR_FIELD(QString, detail, setDetail);
};
