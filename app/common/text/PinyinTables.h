#pragma once

// Made by tools/make-pinyin-tables from the Unicode Han database (© Unicode, Inc.,
// https://www.unicode.org/license.txt). Do not edit. A code is row * 100 + cell of GB2312.
// clang-format off
namespace pinyin_tables {

struct Run { int firstCode; const char* syllable; };
/// Codes 1601 to 5589.
inline constexpr Run kLevel1[] = {
  {1601,"A"}, {1603,"AI"}, {1616,"AN"}, {1625,"ANG"}, {1628,"AO"}, {1637,"BA"}, {1655,"BAI"},
  {1663,"BAN"}, {1678,"BANG"}, {1690,"BAO"}, {1713,"BEI"}, {1728,"BEN"}, {1732,"BENG"}, {1738,"BI"},
  {1762,"BIAN"}, {1774,"BIAO"}, {1778,"BIE"}, {1782,"BIN"}, {1788,"BING"}, {1803,"BO"}, {1822,"BU"},
  {1833,"CA"}, {1834,"CAI"}, {1845,"CAN"}, {1852,"CANG"}, {1857,"CAO"}, {1862,"CE"}, {1867,"CENG"},
  {1869,"CHA"}, {1880,"CHAI"}, {1883,"CHAN"}, {1893,"CHANG"}, {1912,"CHAO"}, {1921,"CHE"},
  {1927,"CHEN"}, {1937,"CHENG"}, {1952,"CHI"}, {1968,"CHONG"}, {1973,"CHOU"}, {1985,"CHU"},
  {2007,"CHUAI"}, {2008,"CHUAN"}, {2015,"CHUANG"}, {2021,"CHUI"}, {2026,"CHUN"}, {2033,"CHUO"},
  {2035,"CI"}, {2047,"CONG"}, {2053,"COU"}, {2054,"CU"}, {2058,"CUAN"}, {2061,"CUI"}, {2069,"CUN"},
  {2072,"CUO"}, {2078,"DA"}, {2084,"DAI"}, {2102,"DAN"}, {2117,"DANG"}, {2122,"DAO"}, {2134,"DE"},
  {2137,"DENG"}, {2144,"DI"}, {2163,"DIAN"}, {2179,"DIAO"}, {2188,"DIE"}, {2201,"DING"},
  {2210,"DIU"}, {2211,"DONG"}, {2221,"DOU"}, {2229,"DU"}, {2243,"DUAN"}, {2249,"DUI"}, {2253,"DUN"},
  {2262,"DUO"}, {2274,"E"}, {2287,"EN"}, {2288,"ER"}, {2302,"FA"}, {2310,"FAN"}, {2327,"FANG"},
  {2338,"FEI"}, {2350,"FEN"}, {2365,"FENG"}, {2380,"FO"}, {2381,"FOU"}, {2382,"FU"}, {2433,"GA"},
  {2435,"GAI"}, {2441,"GAN"}, {2452,"GANG"}, {2461,"GAO"}, {2471,"GE"}, {2488,"GEI"}, {2489,"GEN"},
  {2491,"GENG"}, {2504,"GONG"}, {2519,"GOU"}, {2528,"GU"}, {2546,"GUA"}, {2552,"GUAI"},
  {2555,"GUAN"}, {2566,"GUANG"}, {2569,"GUI"}, {2585,"GUN"}, {2588,"GUO"}, {2594,"HA"},
  {2601,"HAI"}, {2608,"HAN"}, {2627,"HANG"}, {2630,"HAO"}, {2639,"HE"}, {2657,"HEI"}, {2659,"HEN"},
  {2663,"HENG"}, {2668,"HONG"}, {2677,"HOU"}, {2684,"HU"}, {2708,"HUA"}, {2717,"HUAI"},
  {2722,"HUAN"}, {2736,"HUANG"}, {2750,"HUI"}, {2771,"HUN"}, {2777,"HUO"}, {2787,"JI"},
  {2846,"JIA"}, {2863,"JIAN"}, {2909,"JIANG"}, {2922,"JIAO"}, {2950,"JIE"}, {2977,"JIN"},
  {3003,"JING"}, {3028,"JIONG"}, {3030,"JIU"}, {3047,"JU"}, {3072,"JUAN"}, {3079,"JUE"},
  {3089,"JUN"}, {3106,"KA"}, {3110,"KAI"}, {3115,"KAN"}, {3121,"KANG"}, {3128,"KAO"}, {3132,"KE"},
  {3147,"KEN"}, {3151,"KENG"}, {3153,"KONG"}, {3157,"KOU"}, {3161,"KU"}, {3168,"KUA"},
  {3173,"KUAI"}, {3177,"KUAN"}, {3179,"KUANG"}, {3187,"KUI"}, {3204,"KUN"}, {3208,"KUO"},
  {3212,"LA"}, {3219,"LAI"}, {3222,"LAN"}, {3237,"LANG"}, {3244,"LAO"}, {3253,"LE"}, {3255,"LEI"},
  {3266,"LENG"}, {3269,"LI"}, {3309,"LIA"}, {3310,"LIAN"}, {3324,"LIANG"}, {3335,"LIAO"},
  {3348,"LIE"}, {3353,"LIN"}, {3365,"LING"}, {3379,"LIU"}, {3390,"LONG"}, {3405,"LOU"}, {3411,"LU"},
  {3445,"LUAN"}, {3451,"LUE"}, {3453,"LUN"}, {3460,"LUO"}, {3472,"MA"}, {3481,"MAI"}, {3487,"MAN"},
  {3502,"MANG"}, {3508,"MAO"}, {3520,"ME"}, {3521,"MEI"}, {3537,"MEN"}, {3540,"MENG"}, {3548,"MI"},
  {3562,"MIAN"}, {3571,"MIAO"}, {3579,"MIE"}, {3581,"MIN"}, {3587,"MING"}, {3593,"MIU"},
  {3594,"MO"}, {3617,"MOU"}, {3620,"MU"}, {3635,"NA"}, {3642,"NAI"}, {3647,"NAN"}, {3650,"NANG"},
  {3651,"NAO"}, {3656,"NE"}, {3657,"NEI"}, {3659,"NEN"}, {3660,"NENG"}, {3661,"NI"}, {3672,"NIAN"},
  {3679,"NIANG"}, {3681,"NIAO"}, {3683,"NIE"}, {3690,"NIN"}, {3691,"NING"}, {3703,"NIU"},
  {3707,"NONG"}, {3711,"NU"}, {3715,"NUAN"}, {3716,"NUE"}, {3718,"NUO"}, {3722,"O"}, {3723,"OU"},
  {3730,"PA"}, {3736,"PAI"}, {3742,"PAN"}, {3750,"PANG"}, {3755,"PAO"}, {3762,"PEI"}, {3771,"PEN"},
  {3773,"PENG"}, {3787,"PI"}, {3810,"PIAN"}, {3814,"PIAO"}, {3818,"PIE"}, {3820,"PIN"},
  {3825,"PING"}, {3834,"PO"}, {3842,"POU"}, {3843,"PU"}, {3858,"QI"}, {3894,"QIA"}, {3903,"QIAN"},
  {3925,"QIANG"}, {3933,"QIAO"}, {3948,"QIE"}, {3953,"QIN"}, {3964,"QING"}, {3977,"QIONG"},
  {3979,"QIU"}, {3987,"QU"}, {4006,"QUAN"}, {4017,"QUE"}, {4025,"QUN"}, {4027,"RAN"}, {4031,"RANG"},
  {4036,"RAO"}, {4039,"RE"}, {4041,"REN"}, {4051,"RENG"}, {4053,"RI"}, {4054,"RONG"}, {4064,"ROU"},
  {4067,"RU"}, {4077,"RUAN"}, {4079,"RUI"}, {4082,"RUN"}, {4084,"RUO"}, {4086,"SA"}, {4089,"SAI"},
  {4093,"SAN"}, {4103,"SANG"}, {4106,"SAO"}, {4110,"SE"}, {4113,"SEN"}, {4114,"SENG"}, {4115,"SHA"},
  {4124,"SHAI"}, {4126,"SHAN"}, {4142,"SHANG"}, {4150,"SHAO"}, {4161,"SHE"}, {4173,"SHEN"},
  {4189,"SHENG"}, {4206,"SHI"}, {4253,"SHOU"}, {4263,"SHU"}, {4302,"SHUA"}, {4304,"SHUAI"},
  {4308,"SHUAN"}, {4310,"SHUANG"}, {4313,"SHUI"}, {4317,"SHUN"}, {4321,"SHUO"}, {4325,"SI"},
  {4341,"SONG"}, {4349,"SOU"}, {4353,"SU"}, {4365,"SUAN"}, {4368,"SUI"}, {4379,"SUN"}, {4382,"SUO"},
  {4390,"TA"}, {4405,"TAI"}, {4414,"TAN"}, {4432,"TANG"}, {4445,"TAO"}, {4456,"TE"}, {4457,"TENG"},
  {4461,"TI"}, {4476,"TIAN"}, {4484,"TIAO"}, {4489,"TIE"}, {4492,"TING"}, {4508,"TONG"},
  {4521,"TOU"}, {4525,"TU"}, {4536,"TUAN"}, {4538,"TUI"}, {4544,"TUN"}, {4547,"TUO"}, {4558,"WA"},
  {4565,"WAI"}, {4567,"WAN"}, {4584,"WANG"}, {4594,"WEI"}, {4633,"WEN"}, {4643,"WENG"}, {4646,"WO"},
  {4655,"WU"}, {4684,"XI"}, {4725,"XIA"}, {4738,"XIAN"}, {4764,"XIANG"}, {4784,"XIAO"},
  {4808,"XIE"}, {4829,"XIN"}, {4839,"XING"}, {4854,"XIONG"}, {4861,"XIU"}, {4870,"XU"},
  {4889,"XUAN"}, {4905,"XUE"}, {4911,"XUN"}, {4925,"YA"}, {4941,"YAN"}, {4974,"YANG"}, {4991,"YAO"},
  {5012,"YE"}, {5027,"YI"}, {5080,"YIN"}, {5102,"YING"}, {5120,"YO"}, {5121,"YONG"}, {5136,"YOU"},
  {5156,"YU"}, {5207,"YUAN"}, {5227,"YUE"}, {5237,"YUN"}, {5249,"ZA"}, {5252,"ZAI"}, {5259,"ZAN"},
  {5263,"ZANG"}, {5266,"ZAO"}, {5280,"ZE"}, {5284,"ZEI"}, {5285,"ZEN"}, {5286,"ZENG"}, {5290,"ZHA"},
  {5310,"ZHAI"}, {5316,"ZHAN"}, {5333,"ZHANG"}, {5348,"ZHAO"}, {5358,"ZHE"}, {5368,"ZHEN"},
  {5384,"ZHENG"}, {5405,"ZHI"}, {5448,"ZHONG"}, {5459,"ZHOU"}, {5473,"ZHU"}, {5505,"ZHUA"},
  {5507,"ZHUAI"}, {5508,"ZHUAN"}, {5514,"ZHUANG"}, {5521,"ZHUI"}, {5527,"ZHUN"}, {5529,"ZHUO"},
  {5540,"ZI"}, {5555,"ZONG"}, {5562,"ZOU"}, {5566,"ZU"}, {5574,"ZUAN"}, {5576,"ZUI"}, {5580,"ZUN"},
  {5582,"ZUO"},
};

/// Codes 5601 to 8794; empty where there is no reading.
inline constexpr char kLevel2[][7] = {
  "CHU", "JI", "WU", "GAI", "NIAN", "SA", "PI", "GEN", "CHENG", "GE", "NAO", "E", "", "YU", "",
  "BI", "TUO", "YAO", "YAO", "ZHI", "DI", "XIN", "YIN", "KUI", "YU", "GAO", "TAO", "", "JI", "NAI",
  "MIE", "JI", "QI", "MI", "BEI", "SE", "GU", "ZE", "SHE", "CUO", "YAN", "JUE", "SI", "YE", "YAN",
  "", "PO", "GUI", "KUI", "BIAN", "ZE", "GUA", "YOU", "", "YI", "WEN", "JING", "KU", "GUI", "KAI",
  "LA", "JI", "SHAN", "WAN", "KUAI", "PIAO", "JUE", "QIAO", "HUO", "YI", "", "WANG", "", "DING",
  "ZHANG", "LE", "SA", "GE", "MU", "REN", "YU", "PI", "YA", "WA", "WU", "CHANG", "CANG", "KANG",
  "ZHU", "NING", "KA", "YOU", "YI", "GOU", "", "", "", "", "", "", "TONG", "TUO", "NI", "JIA", "JI",
  "ER", "YOU", "KUA", "KAN", "ZHU", "YI", "TIAO", "CHAI", "JIAO", "NONG", "MOU", "CHOU", "YAN",
  "LI", "QIU", "LI", "YU", "PING", "YONG", "QI", "FENG", "QIAN", "RUO", "PAI", "ZHUO", "SHU", "LUO",
  "WO", "BI", "TI", "GUAN", "KONG", "JU", "FEN", "YAN", "XIE", "JI", "WEI", "ZONG", "LOU", "TANG",
  "BIN", "NUO", "CHI", "XI", "JING", "JIAN", "JIAO", "JIU", "TONG", "XUAN", "DAN", "TONG", "TUN",
  "SHE", "QIAN", "ZU", "YUE", "CUAN", "DI", "XI", "XUN", "HONG", "GUO", "CHAN", "KUI", "", "PU",
  "HONG", "FU", "FU", "SU", "SI", "", "YAN", "BO", "GUN", "MAO", "XIE", "LUAN", "POU", "BING",
  "YING", "LUO", "LEI", "", "HU", "LIE", "XIAN", "", "", "", "", "", "", "SONG", "", "ZHONG",
  "MING", "", "JIE", "HONG", "SHAN", "OU", "JU", "NE", "GU", "HE", "DI", "ZHAO", "QU", "YI",
  "KUANG", "LEI", "GUA", "JI", "HUI", "SHEN", "GOU", "QUAN", "ZHENG", "HUN", "XU", "QIAO", "GAO",
  "KUANG", "EI", "ZOU", "ZHUO", "WEI", "YU", "SHEN", "CHAN", "SUI", "CHEN", "JIAN", "XUE", "YE",
  "E", "YU", "XUAN", "AN", "DI", "ZI", "PIAN", "MO", "DANG", "SU", "SHI", "MI", "ZHE", "JIAN",
  "ZEN", "QIAO", "JUE", "YAN", "ZHAN", "CHEN", "", "JIN", "", "WU", "QIAN", "JING", "BAN", "DIAN",
  "ZUO", "BEI", "XING", "GAI", "ZHI", "NIE", "ZOU", "CHUI", "PI", "WEI", "HUANG", "KUI", "XI",
  "HAN", "QIONG", "KUANG", "MANG", "WU", "FANG", "BING", "PI", "BEI", "YE", "", "", "", "", "", "",
  "DI", "TAI", "JIA", "ZHI", "ZHU", "KUAI", "QIE", "HUAN", "YUN", "LI", "YING", "GAO", "XI", "FU",
  "PI", "TAN", "YAN", "JUAN", "YAN", "YIN", "ZHANG", "PO", "SHAN", "ZOU", "LING", "FENG", "CHU",
  "HUAN", "MAI", "QU", "SHAO", "HE", "GE", "MENG", "XU", "XIE", "SOU", "XIE", "JUE", "", "", "DANG",
  "CHANG", "", "BIAN", "BEN", "QIU", "BEN", "E", "FA", "SHU", "JI", "YONG", "HE", "WEI", "WU", "GE",
  "ZHEN", "KUANG", "PI", "YI", "LI", "QI", "BAN", "GAN", "LONG", "DIAN", "LU", "CHE", "CHI", "TUO",
  "NI", "MU", "AO", "YA", "DIE", "DONG", "KAI", "SHAN", "SHANG", "NAO", "GAI", "YIN", "CHENG",
  "SHI", "GUO", "XUN", "LIE", "YUAN", "ZHI", "AN", "YI", "PI", "NIAN", "", "", "", "", "", "",
  "PENG", "TU", "SAO", "DAI", "KU", "DIE", "YIN", "LENG", "HOU", "GE", "YUAN", "MAN", "YONG",
  "LIANG", "CHI", "XIN", "PI", "YI", "", "JIAO", "NAI", "DU", "QIAN", "JI", "WAN", "QIONG", "QI",
  "XIANG", "FU", "YAN", "YUN", "FEI", "JI", "LI", "E", "JU", "PI", "ZHI", "RUI", "XIAN", "CHANG",
  "CONG", "QIN", "WU", "QIAN", "QI", "SHAN", "BIAN", "ZHU", "KOU", "YI", "MO", "GAN", "PIE", "LONG",
  "BA", "MU", "JU", "RAN", "QING", "CHI", "FU", "LING", "NIAO", "YIN", "MAO", "YING", "QIONG",
  "MIN", "SHAO", "QIAN", "TI", "RAO", "BI", "CI", "JU", "TONG", "HUI", "ZHU", "TING", "QIAO", "FU",
  "REN", "XING", "QUAN", "HUI", "XUN", "MING", "JI", "JIAO", "CHONG", "JIANG", "LUO", "XING", "",
  "", "", "", "", "", "XUN", "GEN", "JIN", "MAI", "SUN", "HONG", "ZHOU", "KAN", "BI", "SHI", "WO",
  "YOU", "E", "MEI", "YOU", "LI", "TU", "XIAN", "FU", "SUI", "YOU", "DI", "SHEN", "GUAN", "LANG",
  "YING", "CHUN", "JING", "QI", "XI", "SONG", "JIN", "NAI", "QI", "BA", "SHU", "CHANG", "TIE", "YU",
  "HUAN", "BI", "FU", "TU", "DAN", "CUI", "YAN", "JU", "DANG", "JIAN", "WAN", "YING", "GU", "HAN",
  "QIA", "FENG", "REN", "XIANG", "WEI", "CHAN", "KAI", "QI", "KUI", "XI", "E", "BAO", "PA", "TING",
  "LOU", "PAI", "XUAN", "JIA", "ZHEN", "SHI", "RU", "MO", "EN", "BEI", "WENG", "HAO", "JI", "LI",
  "BANG", "JIAN", "SHUO", "LANG", "YING", "YU", "SU", "MENG", "DOU", "XI", "LIAN", "CU", "LIN", "",
  "", "", "", "", "", "QU", "KOU", "XU", "LIAO", "HUI", "XUN", "JUE", "RUI", "ZUI", "JI", "MENG",
  "FAN", "QI", "HONG", "XIE", "HONG", "WEI", "YI", "WENG", "SOU", "BI", "HAO", "TAI", "RU", "XUN",
  "XIAN", "GAO", "LI", "HUO", "QU", "HENG", "FAN", "NIE", "MI", "", "YI", "KUANG", "LIAN", "DA",
  "YI", "XI", "ZANG", "PAO", "", "LIAO", "GA", "GAN", "", "MEN", "TUAN", "CHEN", "FU", "PAN", "AO",
  "JIE", "JIAO", "ZA", "YI", "LU", "JUN", "TIAN", "YE", "AI", "NA", "JI", "GUAI", "BAI", "JU",
  "POU", "LIE", "QIAN", "GUAN", "DIE", "ZHA", "YA", "QIN", "YU", "AN", "XUAN", "BING", "KUI",
  "YUAN", "SHU", "EN", "CHUAI", "JIAN", "SHUO", "ZHAN", "NUO", "SANG", "LUO", "YING", "ZHI", "HAN",
  "", "", "", "", "", "", "ZHE", "XIE", "LU", "ZUN", "CUAN", "GAN", "HUAN", "PI", "XING", "ZHUO",
  "HUO", "ZUAN", "NANG", "YI", "TE", "DAI", "SHI", "BU", "CHI", "JI", "KOU", "DAO", "LE", "ZHA",
  "YA", "YAO", "FU", "M", "YI", "DAI", "LI", "E", "BI", "BEI", "GUO", "QIN", "YIN", "ZA", "KA",
  "GA", "GU", "LING", "DONG", "NING", "DUO", "NAO", "YOU", "SI", "KUANG", "JI", "SHEN", "HUI", "DA",
  "LIE", "YI", "XIAO", "BI", "CI", "GUANG", "HUI", "XIU", "YI", "PAI", "KUAI", "DUO", "JI", "MIE",
  "MI", "ZHA", "NONG", "GEN", "MOU", "MA", "CHI", "LAO", "GENG", "WU", "ZHA", "SUO", "ZAO", "XI",
  "ZUO", "JI", "FENG", "ZE", "NUO", "MIAO", "LIN", "ZHUAN", "ZHAO", "TAO", "HU", "CUI", "SHA", "",
  "", "", "", "", "", "YO", "DAN", "BO", "DING", "LANG", "LI", "SHUA", "CHUAI", "DIE", "DA", "NAN",
  "LI", "KUI", "JIE", "YONG", "KUI", "JIU", "SOU", "YIN", "CHI", "JIE", "LOU", "KU", "O", "HUI",
  "QIN", "AO", "SU", "DU", "KE", "NIE", "HE", "CHEN", "SUO", "GE", "A", "N", "HAO", "DIE", "AI",
  "AI", "SUO", "HAI", "TONG", "CHI", "PEI", "LEI", "CAO", "PIAO", "QI", "YING", "BENG", "SOU", "DI",
  "MI", "PENG", "JUE", "LIAO", "PU", "CHUAI", "JIAO", "O", "QIN", "LU", "CENG", "DENG", "HAO",
  "JIN", "JUE", "YI", "SAI", "PI", "RU", "CA", "HUO", "NANG", "", "JIAN", "NAN", "LUN", "HU",
  "LING", "YOU", "YU", "QING", "YU", "HUAN", "WEI", "ZHI", "PEI", "TANG", "CHOU", "ZE", "GUO", "",
  "", "", "", "", "", "WEI", "WO", "MAN", "ZHANG", "FU", "FAN", "JI", "QI", "QIAN", "QI", "QU",
  "YA", "XIAN", "AO", "CEN", "LAN", "BA", "HU", "KE", "DONG", "JIA", "XIU", "DAI", "GOU", "MAO",
  "MIN", "YI", "DONG", "JIAO", "XUN", "ZHENG", "LAO", "LAI", "SONG", "YAN", "GU", "XIAO", "GUO",
  "KONG", "JUE", "RONG", "YAO", "WAI", "ZAI", "WEI", "YU", "CUO", "LOU", "ZI", "MEI", "SHENG",
  "SONG", "JI", "ZHANG", "LIN", "DENG", "BIN", "YI", "DIAN", "CHI", "FANG", "CU", "XUN", "YANG",
  "HOU", "LAI", "XI", "CHANG", "HUANG", "YAO", "ZHI", "JIAO", "QU", "", "", "QIU", "AN", "GUANG",
  "MA", "NIU", "YUN", "XIA", "PAO", "FEI", "RONG", "KUAI", "SHOU", "SUN", "BI", "JUAN", "LI", "YU",
  "XIAN", "YIN", "", "", "", "", "", "", "SUAN", "YI", "GUO", "LUO", "NI", "SHE", "CU", "MI", "HU",
  "CHA", "WEI", "WEI", "MEI", "NAO", "ZHANG", "JING", "JUE", "LIAO", "XIE", "XUN", "HUAN", "CHUAN",
  "HUO", "SUN", "YIN", "", "", "TANG", "TUN", "XI", "REN", "YU", "CHI", "YI", "XIANG", "BO", "YU",
  "HUN", "CHA", "SOU", "MO", "XIU", "JIN", "SAN", "ZHUAN", "NANG", "PI", "WU", "GUI", "PAO", "XIU",
  "XIANG", "TUO", "AN", "YU", "BI", "GENG", "AO", "JIN", "CHAN", "XIE", "LIN", "YING", "", "DAO",
  "CUN", "CHAN", "WU", "ZHI", "OU", "CHONG", "WU", "KAI", "CHANG", "CHUANG", "SONG", "BIAN", "NIU",
  "HU", "CHU", "PENG", "DA", "YANG", "ZUO", "NI", "FU", "CHAO", "YI", "YI", "TONG", "YAN", "CE",
  "KAI", "XUN", "", "", "", "", "", "", "KE", "YUN", "BEI", "SONG", "QIAN", "KUI", "KUN", "YI",
  "TI", "QUAN", "QIE", "XING", "FEI", "CHANG", "WANG", "CHOU", "HU", "CUI", "YUN", "KUI", "E",
  "LENG", "ZHUI", "QIAO", "BI", "SU", "QIAN", "YONG", "JING", "QIAO", "CHONG", "CHU", "LIN", "MENG",
  "TIAN", "HUI", "SHUAN", "YAN", "WEI", "HONG", "MIN", "KANG", "TA", "LU", "KUN", "JIU", "LANG",
  "YU", "CHANG", "XI", "WEN", "HUN", "E", "QU", "QUE", "HE", "TIAN", "QUE", "HAN", "", "PAN",
  "QIANG", "", "QI", "SI", "CHA", "FENG", "YUAN", "MU", "MIAN", "DUN", "MI", "GU", "BIAN", "WEN",
  "HANG", "WEI", "LE", "GAN", "SHU", "LONG", "LU", "YANG", "SI", "TUO", "LING", "MAO", "LUO",
  "XUAN", "PAN", "TUO", "HONG", "MIN", "JING", "", "", "", "", "", "", "HUAN", "WEI", "LIE", "JIA",
  "ZHEN", "YIN", "HUI", "ZHU", "JI", "XU", "HUI", "TAO", "XUN", "JIANG", "LIU", "HU", "XUN", "RU",
  "SU", "WU", "LAI", "WEI", "ZHUO", "JUAN", "CEN", "BANG", "XI", "MEI", "HUAN", "ZHU", "QI", "XI",
  "SONG", "DU", "ZHUO", "PI", "MIAN", "GAN", "FEI", "CONG", "SHEN", "GUAN", "LU", "SHUAN", "XIE",
  "YAN", "MIAN", "JIAO", "SOU", "HUANG", "XU", "PEN", "JIAN", "XUAN", "WO", "MEI", "YAN", "QIN",
  "KE", "SHE", "MANG", "YING", "PU", "LI", "RU", "TA", "HUN", "BI", "XIU", "FU", "TANG", "PANG",
  "MING", "HUANG", "YING", "XIAO", "LAN", "CAO", "HU", "LUO", "HUAN", "LIAN", "ZHU", "YI", "LU",
  "XUAN", "GAN", "SHU", "SI", "SHAN", "SHAO", "TONG", "CHAN", "LAI", "", "", "", "", "", "", "SUI",
  "LI", "DAN", "CHAN", "LIAN", "RU", "PU", "BI", "HAO", "ZHUO", "HAN", "XIE", "YING", "YUE", "FEN",
  "HAO", "BA", "", "GUI", "DANG", "MI", "YOU", "CHEN", "NING", "QIAN", "QIAN", "WU", "LIAO", "QIAN",
  "HUAN", "JIAN", "JIAN", "", "YA", "WU", "JIONG", "ZE", "YI", "ER", "JIA", "JING", "DAI", "HOU",
  "PANG", "BU", "LI", "QIU", "XIAO", "TI", "QUN", "KUI", "WEI", "HUAN", "LU", "CHUAN", "HUANG",
  "QIU", "XIA", "AO", "GOU", "TA", "LIU", "XIAN", "LIN", "JU", "XIE", "MIAO", "SUI", "LA", "",
  "HUI", "TUAN", "ZHI", "KAO", "ZHI", "JI", "E", "CAN", "XI", "JU", "CHAN", "JING", "NU", "MI",
  "FU", "BI", "YU", "", "SHUO", "FEI", "YAN", "WU", "YU", "BI", "", "", "", "", "", "", "JIN", "ZI",
  "GUI", "NIU", "YU", "SI", "DA", "ZHOU", "SHAN", "QIE", "YA", "RAO", "SHU", "LUAN", "JIAO", "PIN",
  "CHA", "LI", "PING", "WA", "XIAN", "SUO", "DI", "WEI", "E", "JING", "BIAO", "JIE", "CHANG", "BI",
  "CHAN", "NU", "AO", "YUAN", "TING", "WU", "GOU", "MO", "PI", "AI", "PIN", "CHI", "LI", "YAN",
  "QIANG", "PIAO", "CHANG", "LEI", "ZHANG", "XI", "SHAN", "BI", "NIAO", "MA", "SHUANG", "GA", "GA",
  "FU", "NU", "ZI", "JIE", "JUE", "BAO", "ZANG", "SI", "FU", "ZOU", "YI", "NU", "DAI", "XIAO",
  "HUA", "PIAN", "LI", "QI", "KE", "ZHUI", "CAN", "ZHI", "WU", "AO", "LIU", "SHAN", "BIAO", "CONG",
  "CHAN", "JI", "XIANG", "", "YU", "ZHOU", "GE", "WAN", "KUANG", "", "", "", "", "", "", "YUN",
  "PI", "SHU", "GAN", "XIE", "FU", "ZHOU", "FU", "CHU", "DAI", "KU", "HANG", "JIANG", "GENG",
  "XIAO", "TI", "LING", "QI", "FEI", "SHANG", "GUN", "DUO", "SHOU", "LIU", "QUAN", "WAN", "ZI",
  "KE", "XIANG", "TI", "MIAO", "HUI", "SI", "BIAN", "GOU", "ZHUI", "MIN", "JIN", "ZHEN", "RU",
  "GAO", "LI", "YI", "JIAN", "BIN", "PIAO", "MAN", "LEI", "MOU", "SAO", "XIE", "LIAO", "ZENG",
  "JIANG", "QIAN", "QIAO", "HUAN", "ZUAN", "YAO", "JI", "", "ZAI", "YONG", "DING", "JI", "WEI",
  "BIN", "WEN", "JUE", "KE", "LONG", "DIAN", "DAI", "PO", "MIN", "JIA", "ER", "GONG", "XU", "YA",
  "HANG", "YAO", "LUO", "XI", "HUI", "LIAN", "QI", "YING", "QI", "HU", "KUN", "YAN", "CONG", "WAN",
  "", "", "", "", "", "", "CHEN", "JU", "MAO", "YU", "YUAN", "XIA", "NAO", "AI", "TANG", "JIN",
  "HUANG", "YING", "CUI", "CONG", "XUAN", "ZHANG", "PU", "CAN", "QU", "LU", "BI", "ZAN", "WEN",
  "WEI", "YUN", "TAO", "WU", "BIAO", "QI", "CHA", "MA", "LI", "PI", "MIAO", "YAO", "RUI", "JIAN",
  "CHU", "CHENG", "CONG", "XIAO", "FANG", "PA", "ZHU", "NAI", "ZHI", "ZHE", "LONG", "JIU", "PING",
  "LU", "XIA", "XIAO", "YOU", "ZHI", "TUO", "ZHI", "LING", "GOU", "DI", "LI", "DUO", "CHENG", "KAO",
  "LAO", "YA", "RAO", "ZHI", "ZHEN", "GUANG", "QI", "TING", "GUA", "JIU", "HUA", "HENG", "GUI",
  "JIE", "LUAN", "JUAN", "AN", "XU", "FAN", "GU", "FU", "JUE", "ZI", "SUO", "LING", "CHU", "FEN",
  "DU", "QIAN", "ZHAO", "", "", "", "", "", "", "LUO", "CHUI", "LIANG", "GUO", "JIAN", "DI", "JU",
  "ZOU", "SHEN", "NAN", "ZHA", "LIAN", "LAN", "JI", "PIN", "JU", "QIU", "DUAN", "CHUI", "CHEN",
  "LU", "CHA", "JU", "XUAN", "MEI", "YING", "ZHEN", "FEI", "TA", "SUN", "XIE", "GAO", "CUI", "GAO",
  "SHUO", "BIN", "RONG", "ZHU", "XIE", "JIN", "QIANG", "QI", "CHU", "TANG", "ZHU", "HU", "GAN",
  "YUE", "QING", "TUO", "JUE", "QIAO", "QIN", "LU", "ZUN", "XI", "JU", "YUAN", "LEI", "YAN", "LIN",
  "BO", "CHA", "YOU", "AO", "MO", "CU", "SHANG", "TIAN", "YUN", "LIAN", "PIAO", "DAN", "JI", "BIN",
  "YI", "REN", "E", "GU", "KE", "LU", "ZHI", "YI", "ZHEN", "HU", "LI", "YAO", "SHI", "ZHI", "QUAN",
  "LU", "ZHE", "NIAN", "WANG", "", "", "", "", "", "", "CHUO", "ZI", "COU", "LU", "LIN", "WEI",
  "JIAN", "QIANG", "JIA", "JI", "JI", "KAN", "DENG", "GAI", "JIAN", "ZANG", "OU", "LING", "BU",
  "BENG", "ZENG", "PI", "", "GA", "LA", "GAN", "HAO", "TAN", "GAO", "ZE", "XIN", "YUN", "JIONG",
  "HE", "ZAN", "MAO", "YU", "CHANG", "NI", "QI", "CHENG", "YE", "CHAO", "YAN", "HUI", "BU", "HAN",
  "GUI", "XUAN", "KUI", "AI", "MING", "TUN", "XUN", "YAO", "XI", "NANG", "BEN", "SHI", "KUANG",
  "YI", "ZHI", "ZI", "GAI", "JIN", "ZHEN", "LAI", "QIU", "JI", "DAN", "FU", "CHAN", "JI", "XI",
  "DI", "YU", "GOU", "JIN", "QU", "JIAN", "JIANG", "PIN", "MAO", "GU", "WU", "GU", "JI", "JU",
  "JIAN", "PIAN", "KAO", "QIE", "SA", "BAI", "", "", "", "", "", "", "GE", "BAI", "MAO", "MU",
  "CUI", "JIAN", "SAN", "SHU", "CHANG", "LU", "PU", "QU", "PIE", "DAO", "XIAN", "CHUAN", "DONG",
  "YA", "YIN", "KE", "YUN", "", "CHI", "JIAO", "DU", "DIE", "YOU", "YUAN", "GUO", "YUE", "WO",
  "RONG", "HUANG", "JING", "RUAN", "TAI", "GONG", "ZHUN", "NA", "YAO", "QIAN", "LONG", "DONG", "KA",
  "LU", "JIA", "SHEN", "ZHOU", "ZUO", "GUA", "ZHEN", "QU", "ZHI", "JING", "GUANG", "DONG", "YAN",
  "KUAI", "SA", "HAI", "PIAN", "ZHEN", "MI", "TUN", "LUO", "CUO", "PAO", "WAN", "NIAO", "JING",
  "YAN", "FEI", "YU", "ZONG", "DING", "JIAN", "COU", "NAN", "MIAN", "WA", "E", "SHU", "CHENG",
  "YING", "GE", "LU", "BIN", "TENG", "ZHI", "CHUAI", "GU", "MENG", "SAO", "SHAN", "", "", "", "",
  "", "", "LIAN", "LIN", "YU", "XI", "YI", "SHA", "XIN", "SHE", "BIAO", "SA", "JU", "SOU", "BIAO",
  "BIAO", "SHU", "GOU", "GU", "HU", "FEI", "JI", "LAN", "YU", "PEI", "MAO", "ZHAN", "JING", "NI",
  "LIU", "YI", "YANG", "WEI", "DUN", "QIANG", "SHI", "HU", "ZHU", "XUAN", "TAI", "YE", "YANG", "WU",
  "HAN", "MEN", "CHAO", "YAN", "HU", "YU", "WEI", "DUAN", "BAO", "XUAN", "BIAN", "TUI", "LIU",
  "MAN", "SHANG", "YUN", "YI", "YU", "FAN", "SUI", "XIAN", "JUE", "CUAN", "", "DAO", "XU", "XI",
  "LI", "HU", "JIONG", "HU", "FEI", "", "SI", "XIAN", "ZHI", "QU", "HU", "FU", "ZUO", "MI", "ZHI",
  "CI", "ZHEN", "TIAO", "QI", "CHAN", "XI", "ZHUO", "XI", "RANG", "TE", "TAN", "", "", "", "", "",
  "", "DUI", "JIA", "HUI", "NU", "NEN", "YANG", "ZI", "QUE", "QIAN", "MIN", "TE", "QI", "DUI",
  "MAO", "MEN", "GANG", "", "YU", "DA", "XUE", "MIAO", "JI", "GAN", "DANG", "HUO", "CHE", "DUN",
  "YA", "ZHUO", "BIAN", "FENG", "FA", "AI", "LI", "LONG", "ZHA", "TONG", "DI", "LA", "TUO", "FU",
  "XING", "MANG", "XIA", "QIAO", "ZHAI", "DONG", "NAO", "GE", "WO", "QI", "DUI", "BEI", "DING",
  "CHEN", "DU", "JIE", "DI", "XUAN", "BIAN", "ZHE", "GUN", "SANG", "QING", "QU", "DUN", "DENG",
  "JIANG", "CA", "MENG", "BO", "KAN", "ZHI", "FU", "FU", "XU", "MIAN", "KOU", "DUN", "MIAO", "DAN",
  "SHENG", "YUAN", "YI", "SUI", "ZI", "CHI", "MOU", "LAI", "JIAN", "DI", "SUO", "YA", "NI", "", "",
  "", "", "", "", "SUI", "PI", "RUI", "SOU", "KUI", "MAO", "KE", "MING", "PIAO", "CHENG", "KAN",
  "LIN", "GU", "TING", "BI", "QUAN", "TIAN", "FAN", "ZHEN", "SHE", "WAN", "TUAN", "FU", "GANG",
  "GU", "LI", "YAN", "PI", "LAN", "LI", "JI", "ZENG", "HE", "GUAN", "JUAN", "", "GA", "YI", "PO",
  "ZHAO", "LIAO", "TU", "CHUAN", "SHAN", "MEN", "CHAI", "NU", "BU", "TAI", "JU", "BAN", "QIAN",
  "FANG", "KANG", "TOU", "HUO", "BA", "YU", "ZHENG", "GU", "KE", "PO", "BU", "BO", "YUE", "MU",
  "TAN", "DIAN", "SHUO", "SHI", "XUAN", "TA", "BI", "NI", "PI", "DUO", "KAO", "LAO", "ER", "YOU",
  "CHENG", "JIA", "NAO", "YE", "DANG", "DIAO", "YIN", "KAI", "ZHU", "DING", "DIU", "HUA", "QUAN",
  "HA", "", "", "", "", "", "", "SHA", "DIAO", "ZHENG", "SE", "CHONG", "TANG", "AN", "RU", "LAO",
  "LAI", "TE", "KENG", "ZENG", "LI", "GAO", "E", "CUO", "LUE", "LIU", "KAI", "JIAN", "LANG", "QIN",
  "JU", "A", "QIANG", "NUO", "BEN", "DE", "KE", "KUN", "GU", "HUO", "PEI", "JUAN", "TAN", "ZI",
  "QIE", "KAI", "SI", "E", "CHA", "SOU", "HUAN", "AI", "LOU", "QIANG", "FEI", "MEI", "MO", "GE",
  "JUAN", "NA", "LIU", "YI", "JIA", "BIN", "BIAO", "TANG", "MAN", "LUO", "YONG", "ZU", "XUAN", "DI",
  "CHAN", "JUE", "PU", "LU", "DUI", "LAN", "PU", "CUAN", "QIANG", "DENG", "HUO", "ZHUO", "YI",
  "CHA", "BIAO", "ZHONG", "SHEN", "CUO", "ZHI", "BI", "ZI", "MO", "SHU", "LU", "JI", "FU", "LANG",
  "KE", "REN", "", "", "", "", "", "", "ZHEN", "JI", "SE", "NIAN", "FU", "RANG", "GUI", "JIAO",
  "HAO", "XI", "PO", "DIE", "HU", "YONG", "JIU", "YUAN", "BAO", "ZHEN", "GU", "DONG", "LU", "QU",
  "CHI", "SI", "ER", "ZHI", "GUA", "XIU", "LUAN", "BO", "LI", "GU", "YU", "XIAN", "TI", "WU",
  "MIAO", "AN", "BEI", "CHUN", "HU", "E", "CI", "MEI", "WU", "YAO", "JIAN", "YING", "ZHE", "LIU",
  "LIAO", "JIAO", "JIU", "YU", "HU", "LU", "GUAN", "", "DING", "JIE", "LI", "SHAN", "LI", "YOU",
  "GAN", "KE", "DAN", "ZHA", "PAO", "ZHU", "XUAN", "JIA", "YA", "YI", "ZHI", "LAO", "WU", "CUO",
  "XIAN", "SHA", "ZHU", "FEI", "GU", "WEI", "YU", "YU", "DAN", "LA", "YI", "HOU", "CHAI", "LOU",
  "JIA", "SAO", "", "", "", "", "", "", "CHI", "MO", "BAN", "JI", "HUANG", "BIAO", "LUO", "YING",
  "ZHAI", "LONG", "YIN", "CHOU", "BAN", "LAI", "YI", "DIAN", "PI", "DIAN", "QU", "YI", "SONG", "XI",
  "QIONG", "ZHUN", "BIAN", "YAO", "TIAO", "DOU", "KE", "YU", "XUN", "JU", "YU", "", "CHA", "NA",
  "REN", "JIN", "MEI", "PAN", "DANG", "QIA", "GE", "KEN", "LIAN", "CHENG", "LIAN", "JIAN", "BIAO",
  "CHU", "TI", "BI", "JU", "DUO", "DA", "BEI", "BAO", "LU", "BIAN", "LAN", "CHI", "ZHE", "QIANG",
  "RU", "PAN", "", "XU", "JUN", "CUN", "JIN", "LEI", "ZI", "CHAO", "SI", "HUO", "LAO", "TANG", "OU",
  "LOU", "JIANG", "NOU", "MO", "DIE", "DING", "DAN", "LING", "NING", "GUA", "KUI", "AO", "TAN",
  "HAN", "QI", "HANG", "", "", "", "", "", "", "JIE", "HE", "YING", "KE", "HAN", "E", "ZHUAN",
  "NIE", "MAN", "SANG", "HAO", "RU", "PIN", "", "QIAN", "QIU", "JI", "CHAI", "HUI", "GE", "MENG",
  "FU", "PI", "RUI", "XIAN", "HAO", "JIE", "GONG", "DOU", "YIN", "CHI", "HAN", "GU", "HE", "LI",
  "YOU", "RAN", "ZHA", "QIU", "LING", "CHENG", "YOU", "QIONG", "JIA", "NAO", "ZHI", "SI", "QU",
  "TING", "KUO", "QI", "JIAO", "YANG", "MOU", "SHEN", "ZHE", "SHAO", "WU", "LI", "CHU", "FU",
  "QIANG", "QING", "QI", "XI", "YU", "FEI", "GUO", "GUO", "YI", "PI", "TIAO", "QUAN", "WAN", "LANG",
  "MENG", "CHUN", "RONG", "NAN", "FU", "KUI", "KE", "FU", "SOU", "YU", "YOU", "LOU", "QIU", "BIAN",
  "MAO", "QIN", "AO", "MAN", "MANG", "", "", "", "", "", "", "MA", "YUAN", "XI", "CHI", "TANG",
  "PANG", "SHI", "HUANG", "CAO", "PIAO", "TANG", "XI", "XIANG", "ZHONG", "ZHANG", "SHUAI", "MAO",
  "PENG", "HUI", "PAN", "SHAN", "HUO", "MENG", "CHAN", "LIAN", "MIE", "LI", "DU", "QU", "FOU",
  "YING", "QING", "XIA", "SHI", "ZHU", "YU", "JI", "DU", "JI", "JIAN", "ZHAO", "ZI", "HU", "QIONG",
  "PO", "DA", "SHENG", "ZE", "GOU", "LI", "SI", "TIAO", "JIA", "BIAN", "CHI", "KOU", "BI", "XIAN",
  "YAN", "QUAN", "ZHENG", "YUN", "SHI", "GANG", "PA", "SHAO", "XIAO", "QING", "ZE", "QIE", "ZHU",
  "RUO", "QIAN", "TUO", "BI", "DAN", "KONG", "YUAN", "XIAO", "ZHEN", "KUI", "HUANG", "HOU", "GOU",
  "FEI", "LI", "BI", "CHI", "SU", "MIE", "DOU", "LU", "DUAN", "GUI", "", "", "", "", "", "", "DIAN",
  "ZAN", "DENG", "BO", "LAI", "ZHOU", "YU", "YU", "CHONG", "XI", "NIE", "NU", "CHUAN", "SHAN", "YI",
  "BI", "ZHONG", "BAN", "FANG", "GE", "LU", "ZHU", "ZE", "XI", "SHAO", "WEI", "MENG", "SHOU", "CAO",
  "CHONG", "MENG", "QIN", "NIAO", "JIA", "QIU", "SHA", "BI", "DI", "QIANG", "SUO", "JIE", "TANG",
  "XI", "XIAN", "MI", "BA", "LI", "TIAO", "XI", "ZI", "CAN", "LIN", "ZONG", "SAN", "HOU", "ZAN",
  "CI", "XU", "ROU", "QIU", "JIANG", "GEN", "JI", "YI", "LING", "XI", "ZHU", "FEI", "JIAN", "PIAN",
  "HE", "YI", "", "ZHI", "QI", "QI", "YAO", "DAO", "FU", "QU", "JIU", "JU", "LIE", "ZI", "ZAN",
  "NAN", "ZHE", "JIANG", "SHI", "DING", "GAN", "ZHOU", "YI", "GU", "", "", "", "", "", "", "CU",
  "TUO", "XIAN", "MING", "ZHI", "YAN", "SHAI", "CHENG", "TU", "LEI", "KUN", "PEI", "HU", "TI", "XU",
  "HAI", "TANG", "LAO", "BU", "JIAO", "XI", "JU", "LI", "XUN", "SHI", "CUO", "DUN", "QIONG", "XUE",
  "CU", "BIE", "BAO", "TA", "JIAN", "FU", "QIANG", "ZHI", "FU", "SHAN", "LI", "TUO", "JIA", "BO",
  "TAI", "KUI", "QIAO", "BI", "XIAN", "XIAN", "JI", "JIAO", "LIANG", "JI", "CHUO", "HUAI", "CHI",
  "ZHI", "DIAN", "BO", "ZHI", "JIAN", "DIE", "CHUAI", "ZHONG", "JU", "DUO", "CUO", "PIAN", "ROU",
  "NIE", "MAN", "QI", "CHU", "JUE", "PU", "FAN", "CU", "ZHU", "LIN", "CHAN", "LIE", "ZUAN", "XIE",
  "ZHI", "DIAO", "MO", "XIU", "MO", "PI", "HU", "JUE", "SHANG", "GU", "ZI", "", "", "", "", "", "",
  "GONG", "SU", "ZHI", "ZI", "QING", "JING", "YU", "LI", "WEN", "TING", "JI", "PEI", "FEI", "SHA",
  "YIN", "AI", "XIAN", "MAI", "CHEN", "JU", "BAO", "TIAO", "ZI", "KEN", "YU", "CHUO", "WO", "MIAN",
  "YUAN", "TUO", "ZHUI", "SUN", "JUAN", "JU", "LUO", "QU", "CHOU", "QIONG", "LUAN", "WU", "ZAN",
  "MOU", "AO", "LIU", "BEI", "XIN", "YOU", "FANG", "BA", "PING", "NIAN", "LU", "SU", "FU", "HOU",
  "TAI", "GUI", "JIE", "WEI", "ER", "JI", "JIAO", "XIANG", "XUN", "GENG", "LI", "LIAN", "JIAN",
  "SHI", "TIAO", "GUN", "SHA", "HUAN", "JI", "QING", "LING", "ZOU", "FEI", "KUN", "CHANG", "GU",
  "NI", "NIAN", "DIAO", "SHI", "ZI", "FEN", "DIE", "E", "QIU", "FU", "HUANG", "BIAN", "SAO", "", "",
  "", "", "", "", "AO", "QI", "TA", "GUAN", "YAO", "LE", "BIAO", "XUE", "MAN", "MIN", "YONG", "GUI",
  "SHAN", "ZUN", "LI", "DA", "YANG", "DA", "QIAO", "MAN", "JIAN", "JU", "ROU", "GOU", "BEI", "JIE",
  "TOU", "KU", "GU", "DI", "HOU", "GE", "KE", "BI", "LOU", "QIA", "KUAN", "BIN", "DU", "MEI", "BA",
  "YAN", "LIANG", "XIAO", "WANG", "CHI", "XIANG", "YAN", "TIE", "TAO", "YONG", "BIAO", "KUN", "MAO",
  "RAN", "TIAO", "JI", "ZI", "XIU", "QUAN", "JIU", "BIN", "HUAN", "LIE", "MO", "HUI", "MI", "JI",
  "JUN", "ZHU", "MI", "QI", "AO", "SHE", "LIN", "DAI", "CHU", "YOU", "XIA", "YI", "QU", "DU", "LI",
  "QING", "CAN", "AN", "FEN", "YOU", "WU", "YAN", "XI", "QIU", "HAN", "ZHA",
};

/// U+4E00 to U+9FA5; '#' where there is no reading.
inline constexpr char firstLetterArray[] =
  "ydkqsxhwzssxjbymgcczqpssqbycdscdqldylybsgjgyqzjjfgcclzzbwdwzjljpfyynwjjtmyyzwzhflyppqhgccyyymj"
  "qyxxgjxhsdsjnjjsmhmlzrxyfsngsyczqzggllyjlmyzssecykyyhqwjssggyxyqyjtwkdjhychmyxjtlxjyqbyxdldmrr"
  "jjwysrldzjpcbzjjbrcfslbczstzfxxthtrqggbdlyccscymmrfcyqzpwwjjyfcrwfdfzqpyddwyxkyjawjffxjpdftzyh"
  "hycyswccyxsclcxxwzzxnbgnnxbxlzsqcbsjpysyzdhmdzbqbzcwdzzyytzhbtsyyfzgntnxqywqskbphhlxgybfmjebjh"
  "hgqtjcysxstkzglyckglysmzxyalmeldccxgzyrcxsdltjzcqkcnnjwhjczzcqljststbnxbtyxceqxgkwjyflzqlyhjqs"
  "psfxlfpbyqxxxydcczylllsjxfhjxpjbcffyabyxbhczbjyclwlczggbtssmdtjcxpthyqtgjjscjfzkjzjqnlzwlslhdz"
  "bwjncjzyzsqnycqyrzcjjwybrtwpyftwexcskdzctbxhyzcyyjxzcfbzzmjyxxcdczottbzljwfcgszsxfyrlnyjmbdthj"
  "xsqjccsbxyytsyfbjdztgbcnclcyzzbsacyzzscjcshzqydxlbpjllmqxtydzxsqjtzpxlcglqccwjbhctdjjsfxjejjtl"
  "bgxsxjmyjjqpfzasyjncydjxkjcdjszcbartcclnjqmwnqnclllkbybzzsyhqcltwlccrshllzntylnewyzyxczxxgdkdm"
  "tcedejtsyys#dqdfmsd#jlhrwnqlybglxhlgtgxbqjdzfyjsjyjcjmrnymgrcjczgjmzmgxmmryxkjnymsgmzjymklfxmb"
  "dtgfbhcjhkylpfmdxlqjjsmtqgzsjlqdldgjycalcmzcsdjllnxdjffffjczfmzffpfkhkgdpqxktacjdhhzdddrrcfqyj"
  "kqccwjdxhwjlyllzgcfcqdsmlzpbjjplsbcjggdckkdezsqsckjgcgkdjtjllzycxklqscgjcltfpcqczgwbjdqsdjjbyj"
  "hsjddwgfsjgdkccctllpspkjgqjhzzljplgjgjjthjjyjzcjmlzlyqbgjwmljkxzdznjqsyzmljlljkywxmkjlhskjgbmc"
  "lyymkxjqlbmclkmdxxkwyxwslmlpsjqjcqxyjfjtjdxmxxllcrqbsyjbgwywxggbcyxpjtgpepfgdjgbhbnsfjyzjkjkhx"
  "qfgqzkfhygkhdgllsdjjxpqykybnqsxqnszswhbsxwhxwbzzxdmndjbsbkbbzklylxgwxjjwaqzmywsjqlcjxxjqwjeqxs"
  "cwetlzhlyyysdzpyqyzcptlshtzcfycyxyljsdcjjagyslcllyyysglrqqeldxzsccccadycjysfsgbfrsszqsbxxpsjws"
  "drckgjlgdkzjzbdktcsyqpyhstcldjlhmxmcgxyzhjdctmhltxzxylymohyjcltyfbqqjbfbdfehtksqhzywwcnxxcdwhh"
  "wgyjlegmdqcwgfjhcsntwydolbygwqwesjpwnmlrydzsztxyqpzgcwxhngpyxshmdqjhztdppbfyhzhhjyfdzwkgkzbldn"
  "tsxhqeegzxylzmmzyjzgszxhhkhtxexxgylyapsthxdwhzydpxagkydxbhnhxkdfjnmyhylpmgocslnzhkxxlbzzlbmlsf"
  "bhhgsgyyggbhscyajtxwlxtzqcwzydqdqmmgdqllszhlsjzwfjhqswscelqazynytlsxthaznkzzsdhlacxtwwcsgqqtdd"
  "yzbcchyqzflxpslzygpzsznglydqcbdlxjtctajdkywnsyzljhhdzcwnyyzyomhychhhxhjkzwsxhdnxlyscqydpclyzwm"
  "ypbkxyjlkzhtyhaxqsyshxasmchkdscrswjpwqsgzjlwwschs#hsqnhzsngndaqtbaalzzmsstdqjcjktscjaxplggxhhg"
  "oxzcxpdmmhldgtybysjmxhmrcplxjzckzxshflqxccdhxezfchzccdytcjyxqhlxdhypjqxnlsyydzozjnhxqezysjyayj"
  "kypdghddxsppyzndlthrhxydpcjjhtcxmctlhbynyhmhzllhnxmylllmdcppxhmxdkycyrdltxjchhznxclcclylnzsxzj"
  "zzlnnllwhyqsnjhxynttdkyjpychhyegkcttwlgqrlggtgtygyhpyhylqyqgcwyqkpyyyttttlhyhlltyttsplkyzwgywg"
  "pydqqzzdqxskcqnmjjzzbxyqmjrtfbbtkhzkbjdjjkdjjtlbwfzpbtkqtztgpdgntpjyfalqmkgxbcclzfhzclllladpmx"
  "djhlcclgyhdzfgyddgcyyfgydxkssebdhykdkdkhnaxxybfbyyhxcqgabfqyjjdmljcsjzllbchbsxgjyndybyqspqwjlz"
  "kcddtaccbkzdyzypjzqsjnkktknjdjgyepgtlfyqkasdntcyhblgdzhbbydmjrygkzyheyybcmcdtyfzjjhgcjplxhldwx"
  "jjkytcyksssmtwcttqzlzbszdtwzxgzagyktywxlhlcpbclloqmmzsslcmbjcszzkydczxgqjdsmcytzqqlwzqzxssbpkd"
  "fqmddzdsddtdmfhtdyzjaqjqkypbdjyyxtljhdrqxxxhaydhrjlklytwhllrllrcxylbwsrszzsymkzzhhkyhxksmzsyzg"
  "cjfbzbsqlfcxxxnxkxwymsddyqwggqmmyhcdzttfgyyhgstttybykjdhkyjbelhdypjqnfxfdqkzhqkzbyjtzbxhfdxbda"
  "swhawajldyjsfhbldnndnqjtjnchxfjsrfwhzfmdrfjyhwzpdjkzyjymfcyznynxfbytfwfwygdbnzzzdnytxzemmqbsqe"
  "hxfzmbmflzzsrsymjgsxwzjsprydjsjgxhjjgljjynzjjxhgjkymlpeyycsysgqzswhwlyrjlpxslcxmfsmwkcctnxnynp"
  "njszhdzeptxmwywayysywlxjqzqxzdclaeelmcpjpclwbxsqhfwrtffjtnqjhjqdxhwlbycnfjlalkyyjldxhhycstdywn"
  "cjtxywdrmdrqhwqcmfjdyzmhmayxjwmyzqsxtlmrspwwchajbxtgcypxyyrrclmpamgkqjszyjrmyjsnxtplnbappypylx"
  "myzkynldgyjzczhnlmzhhanqmpgwqtzmxxmllhgdzxyhxkrxycjmffxyhjfsbssqlhxndycannmtcjcyprrnytyqnyymbm"
  "sxndlylysljnlqyshqmllyzlzjjjkymzcsfbzxxmstbjgnxyzhlsnmcqscyznfzlxbrnnnylmnrtgzqysatswryhyjzmzd"
  "hzgzdwybsscskxsyhytsxgcqgxzzbhyxjscrhmkkbsczjyjymkqhzjfnbhmqhysnjnzybknqmcjgqhwlsnzswxkhljhyyb"
  "qcbfcdsxdldspfzfskjjzwzxsddxjseeegjscssmgclxxkywyllymwwwgydkzjgggtggsycknjwnjpcxbjjtqtjwdsspjx"
  "zxnzxwmelptfsxtllxcljxjjljsxctnswxlehhlyqrwhsycsqrybyaywjejqfwqcqqcjqgxaldbzzyjgkgxpltqyfxjltp"
  "adkyqhpmatlcpdhkxmtxybhblefxdleegqdymsawhzmljtwyqxlyjzljeeyxbqqffnlyxrdsctgjgxyylkllxqkcctlhjl"
  "qmkkzgcyygllljdzgydhzwxpysjbzkdzgyzzhywyfqytyzszyezklymhjjhtsmqwyzlkyywzcsrkqyqltdxwcdrjklwsqz"
  "wbdcqyncjsrszjlkcdcdtlzzzacqqczddxyplxcbqjylzllljddzjgyjyjzyxnyyynxjxkxdazwyrdljyyyrjlglldrxjc"
  "ykywnqcclddnyyykyckczhjxcclgzqjgjwppcqqjysbzzxyjxjbxjfzbsbdsfnsfpzxhdwztdmpptblzzbzdmyypqjrsdz"
  "sqzsqxbdgcpzswdwcsqzgmdhzxmwwfybpdgphtmjthzsmmbgzmbzjcfzhfcbbzmqcfmbcmcjxlgpnjbbxgyhyyjgptzgzm"
  "qbqdcgybjxlwzkydpdymgcftpfxyztzxdzxtgkmtybbclbjaskytssqyymscxfjeglsllszbqjjjaklyldlycctsxmcwfg"
  "kkbqxlllljyxtyltyxytdpjhnhgnkbyqnfjyyzbyyessessgdyhfhwtcjbsdzjtfdmxhcnjzymqwsrxjdzjqpdqbbsdjgg"
  "fbkjbxdgjhmgwjjjgdllthzhhyyyyyysxwtyyyccbdbpypzyccztjfzywcbdlfwzcwjdxxhyhlhwczxjtczlcdpxdjczcz"
  "lyxjjsjbhfxwpywxzptdzzbdccjhjhmlxbqxxbylrddgjrrctttgqsczwmxfytmwzcwjwxjywcskybzqccttqnhxnkxxkh"
  "kfhtswoccjybcmpzzyjbnnzpbthhjdlscddytyfjpxyngfxbyqxcbhxcbsxtyzdmzysnxsxlhkmzxlthdhkghxjsshqyhh"
  "cjyxglhzxcsnhekdtgqxqypkdhextykcnymyyypkqyytjxzlthhqtbyqhxbmyhsqckwwyllhcyylnneqxqwmcfbdccmljg"
  "gxdqktlxkgnqcdgzjwyjjlyhhqtttnwchhxcxwheszjydjccdbqcdgdnyxzdhcqrxcbmztqcbxwgqwyybxhmbymykdyecm"
  "qkyaqyngyzslfykkqgyssqyshjgjcnxkzycxsbkyxhyylstycxqthysmgscpmmgcccccmtztasmgqzjhklosqylswtmqsy"
  "qkdzljqqyplcycztcqqpbbqjzclpkhqcyyxxdtdddsjcxffllchqxmjlwcjcxtspycxndtjshjwxdqqjckxyamylsjhmla"
  "lykxcyydmamdqmlmcznnyybzkkyflmchcmlhxrcjjhsylnmtjggzgywjxsrxcwjgjqhqzdqjdzjjzkjkgdzqgjjyjylhzx"
  "xcdqhhhestmhlfsbdjsyyshfyssczqlpbdrfrztzdkykgsctgkwdqzrkmsynbcrxqbjyfaxpzzedzcjykbcjwhyjbqdzyw"
  "nyszptdkzpfpbaztklqyhbbzpnbptyzzybhnydcpjmmcycqmcjfzzdcmnlfpbplngqjtbttajzpzbbdnjkljqylnbzqhks"
  "jznggqsczkyxchpzsnbcgzkddzqanzgjkdntlzldwjljzlywtxndjzjhxyatncbgtzcsskmnjpjytsrwxcfjwjjtkhtzpl"
  "bhsnjzsyjbwbzyzlstlsbjhdwwqpslmmfbjdwajyzccjtbnnrzwqxcdslqgdsdpdzhjtqqpsqlyyjzlgyhszlctcbjtkty"
  "czjtqkbpjlgmjzdmcsgpynjzjjyyknhrpwszxmtncszzyxybyhyzaxywkcjtllckjjtjhgcxdxyqyczbywblwqcglzgjgq"
  "rqcczssbcrbcskydznljsqgxssjmecnstztpbdlthzwhqwqtzexnqczgweskssbybstscsjccgbfsdqszlccglllzghzct"
  "hcnmjgyzaznmckcstjmmzckbjygqljyjppldxrgzyxccsnhshgdznlzhzjjcddcbcjflbfqbczzwpqdnhxljcthqwjgyln"
  "lszzpcjdscqqhjqkdxkpbajyemsmjtzdxlcjyryynwjbngzzkmjxltbsllrtpylcsznxjhllhyllqqzqlxymrcwcxsljmc"
  "zltzldwdjjllnzggqxppskygyggbfzpdkmwghcxmcgdxjmcjsdycabxjdlnbcddygskydjtxdjjyxmsaqazdzfslqxyjsj"
  "zylblxxwxqqzbjzlfbblylwdsljhxjyzjwtdjcyfqzqzzdcsxzzqlzcdzfchyspympqzmlpplffxjjnzzylsjyyqzfpfzk"
  "sywjjjhrdjzzxtxxglghtdxcskyswmmtcwybazbjkshfhgcxmhfqhyxxyzftsjyzbxyxpzlchmzmbxhzzssyfdmncwdaba"
  "zlxktcshhxkxjjzjsthygxsxyyhhhjwxkzxcsbzzwwhhcwtzzzpjxsnxqqjgzyzawllcwxzfxgyxyhxmkyyswsqmnjnayc"
  "yspmjkgwcqhylajjmzxhmmcnzhbhxclxtjpltxyjhdyylttxfszhyxxsjbjyayrsmxyplckdlyhlxrlnllstyzyyqygyhh"
  "sccsmcctzcxhyqfpyyrpfflfqtntszllzmhwtcjqyzwtllmlmdwmbzssmzrbpdddlgjjbxccsrzqqygwcsxfwzlxccrbtd"
  "zmcyggdlqsgtjmwljmymmsyhfbjdgyxccpshxczcsbsjwjgjmpbwaffyfnxhydxzylremzgzcyzsszdlljcsqfzxxkptxz"
  "gxjjgbmyyysnbdylbnlhbfzdcyfbmgqrrmsszxysgtznnydzzcdgbjafjbdknzblcsscpsgzycjszlmlrzzbzzldlsllys"
  "xsqzqlyxzlsgkbrxbrbzcycxzjzeeyfgklzlyyhgysgzlfjhgtgwkraajyzkzqtsshjjxdzyz#yjlzyrzdqqhgjzxsszbt"
  "kjpbfrtjxllfqwjgslqtymblpzdxtzagbdhzzrbgjhwnjtjxlhscfsmwlldqysjtxkzscfwjlbxftzlljzllqblcqmqqcg"
  "cdfpbbhzczjlpyygjdtgwdcfczqyyyqysrclqzfklzzzgffsqnwglhjycjjczlqzcyjbjzzbpdccmhjgxdqdgdlzqmfgps"
  "ytsdyfwwdjzjysxyycjcyhzwpbyhxrylybhkjksfxtzjmmchhlltnyymsxxyzpyjjycdyzwmtjjkqyrhllqxpsgtlwyclj"
  "scbxjyzfnmlrgjjtyzbsyzmsjyjhgfzqmsyxrszcwtlrtqzsstkxgqggsptgcdnjsgcqcqhmxggztqydjkzdlbzsxjlhyq"
  "gggthqscpyhjhhgnygkggcmjdzllcclxqsftgzslllmlcskctbljzzszmmnytpzsxqhjcjyqxyexzqzcpshkzzysxcdfgm"
  "wqrllqxrfztlysdctmjcsjjdhjnxtnrztzfqrhqgllgcxszsjdjljcytsjtlnyxhszxcgjzyqpylfhdjsbpcczgjjjqzjq"
  "dybssllcmyttmqtbhjqnnygkynqyqmzgcjkpdcgmyzhqllsllclmholzgdylfzsljcqzlylzcjeshnylljxgjxlyjyyyxn"
  "bcljsswcqqcjyllcldjyllzllbnylgqchxyyqoxccqkyjxxhyklksxayqccqkkkkcsgyxxyqxygwtjohthxpxxcsshcyey"
  "chzzcbwqbbwjqcscszsslzylgdesjzmmymcytsdsxxscjpqqsqylyfzychdjdzywcbtjsydjhcyddjlbdjjsodzyqysqkx"
  "xdhhgqjyohdyxwgmmmajdybbbppbcmhcpljzsmtxerxjmhqdstpjdcbssmsssthjtslmmtrcplzszmlqdsdmjmqpnqdxcf"
  "ynbfsdqqyxhyaykqyddlqyyysszbydslntfgtzqbzmchdhczcwfdxtmqqsphqwwxsrgjcwtjtzzqmgwjjrjhtqjbbgwzfx"
  "jhnqfxxqywyyhyscdydhhqmnmdmmcpbszppzzglmzfollcfwhmmsjzttthlmyffytzzgzyskjjxqyjzqphmbzzlyghgfms"
  "hpcfzsnclpbqsnjszslxjfpmtyjygbxlldlxpzjypjyhhzcywhjylsjexfsszywxkzjlladtmlymqjpwxxhxsktqjezrpx"
  "xzghmhwqpwqlyjjqjjzszcfhjlchhnxjlqwzjhbmzyxbdhhypylhlhlgfwlcfyytlhjjcjmscpxstkpnhjxsntyxxtestj"
  "ctlsslstdlllwwyhdhrjzsfgxssyczykwhtdhwjslhtzdqdjzxxqggyltzphcsqfzlnjtclzpfstpdynylgmjllycqhyns"
  "bchylhqyqtmzybbywrfqykjsyslzdyjmpxyyssrhzjnyqtqdfzbwwdwwrxcwhgyhxmkmyyyhmsmzhngcepmlqqmtcwctmh"
  "mxjpjjhfxyyzsjchtybmstsyjdtjjqytlhynbyqzlcxcnzwsmylkfjxlwgbypjytysylymzckttwlgsmzsylmpwlzwxwqz"
  "ssaqsyxyrhssntsrapccpwcmgdhhxzdzxfjhgzttsbjhgyglzysmyclllybtyxhbbzjkssdmalhhycfygmqypjycqxjlll"
  "jgclzgqlycjcctotyxmtmshllwcgfxymzmklpszzzxhhjyslctyjcyhxsgyxzkxlzwpyjpdhjwpjpwsqqxlxxdhmrslzcy"
  "zwstcxkystzshbsccstplwsscjchjlcgchssphylhfhhxjsxyllnylmzdhzxylsxlwzyhcldyahzcmddyspjtqjzlngjfs"
  "jshctsdszlblmssmnyymjqbjhrcwtyydchqljapzwbgqybkfcmjwlzllyylszydwhxpsbcmljpscgbhxlqhyrljxyswxhx"
  "zlldfhlslymjljyflyjycdrjlfsyzfsllcqyqfgjyhyszlylmstdjcyhbzllnwlxxygyyhbmgdhxxhhlzzjzxczzzcyqzf"
  "njwpylcpkpykpmclgkdgxzggwqbdxzzkzfbxxlzxjtpjpttbytszzdwslchzhsltjxhqlhyxxxywzyswtmzkhlxzxzpyhg"
  "chkjfsyh#tjrlxfjxptztwhplyxfcrhxshxkjxxyhzjdxjwylhyhmjdbflkhtxcwhcfwjcfpqrxqxcyyyjygrpxgscsxng"
  "wchkzdxhflxxhjjbyzwtsxnncyjjymswzjqrmhxzwfqsylzjzgbhynslbgttcsebhxxwxyhhxyxnsqyxmlywrgyqlxbbcl"
  "jsylpsytjzyhyzawlhorjmksczjxxxyxchcytryxqjddsjfslyltsffyxlmtyjmjjyyyxltzcsxqzlhzxlwyxzhdnlrxhx"
  "jcdyhlbrlmbrllaxksllljlyxxlycrylcjcgjcmtlzllcyzzpzpcyawhjjfybdyyzsepckzdqyqpbpcjpdcyzbdbbcyydy"
  "cnnpjmtmlrmfmmgwygbsjgygsmdqqqztxmkqwgxllpjgzbqcdjjjfpkjkcxbljmswmdtqjxldlppbxcwkcqqbfqjczagzg"
  "mykbhyyhzykndkzmbpjyspxthlfpnyygxjdbkxnhhjhzjxstrstldxskzysybmxjlxyslbzyslhxjpfxbqnbylljqkygzm"
  "cyzzymccsldlhzgwfwyxzmwcxtynxjhbyymcysbmhysmydyshqyzchmjjmzcaahcbjbbhplxtylsxsdjgjdhkxxtxxnbhn"
  "mlngsltxmrhnlxqjxmzllyswqgdlbjhdcgjyqycmhwfwjybbbyjmjwjmdpwhxqldyapdfxxbcgjspckrssyzjmslbzzjfl"
  "jjjlgxzgyxyxlszqyxbexyxhgcxbpldyhwecdwwcjmbtxchxyqxllxflyxlljlssfwdpzsmyjclmswtczbchqekcqbwlcg"
  "ydblqppqzqfjqdjhymmcxtxdrmjwrhxcjzclqxdyynhyyhrslsrsywwzjymtltllgzqcjzyabsckzcjyccqljsqxalmzyy"
  "ywlwdxzxqdllqshgpjfjljhjabcqzdjgthhsstcyjlbswzlxzxrwgldlzrlzqtgsllllzlymxqgdzhgbdbhzpbrlw#xqbp"
  "fdwo##whlypcbjcc#dmbzpbzz#cyqxldomzblzwpdwyygdstthcsqsccrsssyslfybfntyjszdfndpthtzzmbblxlcmyff"
  "gtjjqwftmdpjwdnlbzcmmctgbdzlqlpyfhsymjylsdchdzjwjcctljcldtljjcpddpjdsszynndbjlggjzxsxnlycybjjq"
  "xcbylzcfzppgkcxzdzfztjjfjsjxzbnzyjqttyjwhtyczhymdjxttmpxsflzcdwslshxybzgtfmlcjtacbbmgdewycyzcd"
  "szcyhflyctygwhkjyylsjcxgywjcbhlcsnddbtzbsclyzczzssqdllmqyyhfllqllxfdyhabxggnywyypllsdldllbjcyx"
  "jzmlhljdxyyqytdlllbbgbfdfbbqjzzmdpjhgclgmjjpgaehhbwcqxaxhhhzchxyphjaxhlphjpgpzjqcqzgjjzzgzdmqy"
  "ybzzphyhybwhazyjhykfgdpfqsdlzmljxjpgalxzdaglmdgxmwzqytxdxxpfdmmssympfmdmmkxksyzyshdzkjsysmmzzz"
  "msydnzzczxbmlstmddnmxckjmztyymzmzzmsshhdccjemxxkljstgwlsqlyjzllsjssdbpmhnlyjczyhmxxhgzcjmdhxtk"
  "grmxfwmckmwkdcksxqmmmszzydkmsclcmpcgmwrpxqpzdsslcxkyxtmlgjyahzjgzqmcsnxyhmmpmlkjxmhlmlgmxctkzm"
  "jjyszjsyszhsyjzjcdajzybsdqjzgwzkgxfkdmsdjlfmehkzqkjbeypzyszcdwyjffmzjykttdzzefmzlbnpplplpbpsza"
  "lltylkckqzkgenqlwagxxydpxlhsxqqwqykxqclhyxxmlyccwlymqyskychlcjnszkpyzkcqzqljbdmdjhlasqlbydwqlw"
  "dnbqcrydddtjybkbwszdxdtnpjdtctqdfxqqmgnseclstbhpwslctxxlpwydzklzygzcqapllkccylbqmqczqcljslqzdj"
  "xldthpzqdljjxzqdjyzhkzljcyqdyjppypeakjyrmpcbymcxkllzllfqpylllmbsglcysslrsysqtmxyxqqzbdzrysyztf"
  "fmzzsmzqhzssccmlyxwtpzgxzjgzgsjsgkddhtqggzllbjdzlcbzhyxyzhzfywxyzymsdbzzyjgtsmtfxqyxjscdgslnmd"
  "lrytzlryylxqhtxsrtzcgyxbnqqzfhykmzjbzymkbpnlyzpblmcnqyzzzsjzhjctzhhyzzjrdyzhnfxglfxslkgjtctssy"
  "llgzrzbbjzzklpkbczyslxyxbjfpnjzzxcdwxzyjxzzdjjgggrsrjkmcmzjlsjywqshyhqjsxpjzzzlsnshrnypjtwchkl"
  "bsrzlcxwjqxqkysjycztlqzybbybwzjqdwgyzcytjcjxckcwdkkzxsgkdzxwwyyjqyytcytdjlxwkczkklcclzcqqdzlql"
  "csfqchqhsfsmqzzllbjjzbsjhtsjdysjqjpdlzcdcwjkjzzlpycgmzwdjjbsjqzsyzyhhxcbbjydssddzncglqmbtsfcbf"
  "dzdlznfgfjgfsmptjqlmblgqcyyxbqkdxjqsrfkztjdhczklbsdzcfytplljgjhtxzcsszzxstcygkgckgyoqxjplzbbbg"
  "tgyjdgczqszlbjlsjfzgkqqjcgyczbzqtldxrjxbsxxpzxhyzyclwdsjjhxmfczpfzhqhqmqgkslyhtycgfrzgnqxclpdl"
  "bzcsczqlljblhbdcypczppdymtzsgyhckcpzjgslclnscdsldlxbmsdlddfjmkdjdhslzxlszqpqpgjllybdszgqlbzlsl"
  "kyyhzttncjyqtzzfszqztlljtyyllqllqyzqlbdzlslyyzymdfszsnhlxznczqzbbwskrfbcyzmthblgjpmczzcstlxsht"
  "zcyzlzblfeqhlxflcjlyljqcbzlzjghsstbrmhxzhjzclxfnbgxgtqjcztmsfzkjmssnxljkbhszxntnlzdntlmsjxgzjy"
  "jczxyhyhwrwwqnztnfjscpzshzjfyrdjsfscjzbjfzqzchzlxfxsbzqlzsgyftzdcszxzjbqmszkjrhxjzcgbjkhchgtjk"
  "jqglxbxfgdrtylxjxgdtsjxhjzjjcmzlcqsbtxhqgxttxhxftsdkfjhzyjfjxrzcdlllcqsqqzqwqxswqtwgwbzcgcllqz"
  "bclmqqtzgzxzxljfrmyzflxysqxxjkxrmjdcdmmyxbsqbhgcmwfwtgmxlzbyytgzyccdxyzxswgxyjyznbgpzjcqsyxcxr"
  "tfycgrhztxszzthcbfclsyxzljqmzlmplmxzjssflbysmyqhxjsxrxsqzzzsslyflczjrcrxhhzxqydshxsjjhzcxjbdyn"
  "sysxjbqlpxzqpymlxzkyxlxcjlcycrxzzlldlllsjyhzxgyjwkjrwyhcpsgnrzlfzwfzznsxgxflzsxzzzbfcsyjdbrjkr"
  "dhhgxjljjtgxjxxstjtjxlyxqfcsgswmsbctlqzzwlzzkxjmltmjyhsddbxgzhdlbmyjfrzfcgclyjbpmlysmsxlszjqqh"
  "jzfxgfqfqbpxzgyyqxgztcqwyltlgwwgwhllfsfgzjmgmgbgtjfsyzzgzyzaflsspmlbflcwbjzcljjmzlpjjlymqdmyyy"
  "fbgygqzglyzdxqyxrqqqhsxyyqqygjtyxfsfsllgnqcygycwfhcccfxbylypllzqxxxxxkqhhxshjdcfdsczjxcpzwhhhh"
  "hapylhalpqafyhxdyllkmzqgggddesrnndltzgchybpysqjjhclljtolnjpzljlhymheydydsqycddhgzpndzclzywllzn"
  "teytgxlhslpjjbdgwxpcdntjcklkclwkllcasstknzdnqnttlyyzssysszzryljqkcgbhhcrxrzydgrgcwcgzhfffppjfz"
  "ynakrgywyqpqxxfkjtszzxswzddfbbqtbgtzfznpzfpzxzpjszbmqhkcyxyldkljnypkyghgdcjxxeahpnzgctzcmxcxmm"
  "jxnkszqnmnlwbwwxjjyhclstmcsqdjcxxtpcnpdtnnpglllzcjlspblplkcdtnjnlyyrscffjfqwdpgzdwmnzcclodaxns"
  "snyzrestyjwjyjdbcfxnmwttbqlwstszgybljpxglboclgpcbjftmxzljylzxcltpnclcgxtfzjshcrxsfyszdkntlbyjc"
  "yjllstgqcbxnwzxbxklylhzlqzlnzcqwgzlgzjncjgcmnzzgjdzxtzjxycyycxxjyyxjjxsssjstssttppghtcsxwzdcsy"
  "fptfbchfbblzjclzzdbxgcxlqpxkfzflsyltywbmnjhskbmddbcysccldxycddqlyjjhmqllcsgljjsyfpyyccyltjantj"
  "jpwycmmgqyysqdhqmzhszxpftwwzqswqrfkjlxjqqyfbrxjhhfwjgzyqacmyfrhcyybyqwlpexcczstyrltsdmqlykmbbg"
  "myyjprknnbbsxyxbhyzdjdnghpmfsgbwfzmfjmmbcmzzcjjlcnyxyqgmlrygqccyhzlwjgcjcggmcjjfyzzjhycfrrcmtz"
  "qzxhfqgdjxccjeaqcrjthpljlszdjrbcqhjdzrhxlyxjsymhzydwldfryhbbydtssccwbxglpzmlzztqsscpjmmxjcsjyt"
  "ycghycjwsnsxlfemwjnmkllswtxhyyygcmmcwjdqdjzglljwjnkhpzggflccsczmcbltbhbqjxqdjpdjqtghglfqawbzyj"
  "jltstdhqhctcbchflqmpwdshyytqwcnztjtlbypbpdyyyxsqkxwyyflxxncwcxybmaelykkjmzzzbrxyaqjfljpfhhhytz"
  "zxrgqqmhspgdzjwbwpjhzjdyscqwzkthxsqlzyymysdzgrxckkhjlwpysyscsyzlrmlqsyljxbcxtlhdqzpcycykpppnsx"
  "fyzjjrcemhszmsxlxglrwgcstlrsxbygbzgztcpldjlslylymdtmtcpalcxpqjcjwtcyyzlblxbzlqmyljbghdslssdmxm"
  "bdczsxwhamlczcpjmcnhjyjnsygchskqmzzqdllkablwjqsfmocdxjrrlyqchjmybyqlrhetfjzfrfksryxfjdwdsxxlws"
  "qjyslyxwjhsnlxyyxhbhawhhjcxwmyljcsqlkydttxbzsxfdxgxsjhhsxxybssxdpwncmrptjzczenygcxqfjxkjbdmljc"
  "mqqxloxslyxxlylljdzbtymhbfsttqqwlhogyblscalzxqlhtwrrqhlstmypyxjjxmqsjpnbryxyjllyqylthylqyfmhkl"
  "jdmllhfzwkzhljmlhljkljstlqxylmbhhlnlsxqchxcfxxlhyhjjgbyzzkbxscqdjqdsxjzsyhzhhmgsxcsymxfebcqwwr"
  "bpyyjqtyqcyjhqqzyhmwffhgzfrjfcdbxndqyzpcyhhjlfrzgppxzdbbgzqstlgdgylcqmgchhmfywlzyxkjlypqhsywmq"
  "qgqzmlzjnsqxjqsyjtcbehsxfssfxzwfllbcyyjdytdthwzsfjmqqyjlmqsxlldttkhhybfpwdyysqqrnqwlgwdebdwcyy"
  "gcdlkjxtmxmyjsxhybrwfymwfrxyqmxysctzztfykmldhqdlwyqnlcryjblpsxcxywlsbrrjwxhqybhtydnhhgmmywytzc"
  "sqmtssccdalwztcpqpyjllqzyjswxwzzmmglmxclmxczmxmzsqtzppjqblpgxjzhfljjhycjsnxwcxsccdlxsyjdcqcxsl"
  "qyclzxlzzxmxqrjmhrhzjphmfljlmlclqnldxzlllfypngjysxcqqdcmqjzzxhnpnxzmekmxxykyqlxsxtxjxyhwdcwdzh"
  "qyybgybcyscfgfsjnzdyzzjzxrzrqjjymcanhrjtldbpyzbstjhxxzypbdwfgzzrpymtngxzqbyxmbbfcckrjqjbjegrzg"
  "yclkxzdxkknsjkcljspgyyzlqqjybzssqlllkjfcbktylcccdblsppfylgydtzjyqggkqttfcxbdkdxxhybbfytyhbclpd"
  "ytgdhryrnjsbtcsnyjqhklllzslydxxwbcjqsbxbfjzjcjdzfbxxbrmlazgcsnclbjdstblfrzdswsbxbcllxxlzdjzsjp"
  "ylyxxyftfffbhjjjgbygjpmmmmsscljmtlyzjxswxtyledqpjmygqzjgdjlqjwjqllsdgjgygmscljjxdtygjqjqjcjzcj"
  "gdzdshqgsjggcjhqxsnjlzzbxhsgzxcxyljxyxyydfqqjhjfxdhctxjyrxysqtjxyefyyssyxjxncyzxfxcsyszxyyschs"
  "hxzzzgzzzgfjdldylnpzgyjyzyyqzpbxqbdztzczyxxyhhscxshcggqhjhgxwsztmzmehyxgebtylzkkwytjzrclekestd"
  "bcykqqsayxcjxwwgsbhjszsdhcsjkqcxswxfctynydpzcczjqtzwjqdzzzqzljchlsbhpydxpsxshhezdxfptjqyzzxhya"
  "xncfzyyhxgnqmywxtzsjpkhhgymxmxqcxtsbcqsjyxhtyylybcqlmmszmjzjllcogxzaajzyhjmchhcxzsxzdznleyjjzj"
  "bhzwzzsqtzpsxztdsxjjjznyazphhyysrnqdthzhayjyjhdzxzlswclybzyecwcycrylcxnhzydzydyjdfrjjhtrsqtxyx"
  "jrjhojynxelxsfsfjzghpzsxzszdzcqzbyyklsgsjhczshdgqgxyzgxchxzjwyqwgyhksseqzzndzfkwyssdclzstsymcd"
  "hjxxyweyxczaydmpxmdsxybsqmjmzjmtzqlpjyqzcgqhxjhhhxxhlhdldjqsldwbsxfzzyyschtytyjbhecxhjkgjfxbhy"
  "zjfxbwhbdzfyzbcapnpgnydmsxhkhhmamlnbyjtmpxyjmcthjbzyfcgtyhwphftgzzezsbzegpbmdskftycmhbllhgpzjx"
  "zjgzjyxzsbbqsczzlzccstpgxmjsftcczjzdjxcybzlfcjsyzfgszlybcwzzbyzdzypswyjgxzbdsysxlgzbzfygczxbzh"
  "zftpbgzgejbstgkdmfhyzzjhzllzzgjqzlsfdjsscbzgpdlfzfzszyzyzsygcxsntxchczxtzzljfzgqsqyxzjqccccdjc"
  "dxzjyqjccgxztdlgscxzsyjjqtcclqdqztqchqqjztezzzpbkkdjfcjfztybqyqttynlmbdktjcpqzjdzfpjsbnjlgyjdx"
  "jdzqkzgqkxclpzjtcjdqbxdjjjstcjnxbxcmslyjcqmtjqwwcjjnjnlllhjcwqtbzqyczczpzzdzyddcyzdzccjgtjfzdp"
  "rntctjdcqtqndtjnmlzbcllctdsxkjzqdpzlbznbtjdcxfczdbccjjltqjpldcgzdbbzjcqdcjwynllzlzccdwllxwzlxr"
  "sntqjccxkjlsgdfqtddglrlajjtklymkqlldzytdyycygjwyxdxfrskstcdenqmrkqzhhqkdldazfkypbggpzrebzzykyz"
  "spegjjghkqzzzslysywyzwfqznlzzlzhwcgkypqgnpgblplrrjyxcccgyhsfzfwbzywtgzxyljczwhxzjzblfflgskhyjz"
  "eyjhlpllllcygxdrzelrhgklzzyhzlyqszzjzqljzflnbhgwlczcfjwspyxnlzlxgccpzbllcxbbbbxbbcbbcrnncccyrb"
  "bsyldcgqyyqxygmqzwtzydyjhyfwdehzdjywlccntzyjjcdedpzdztstqjhdymbjnyjzlxtsstphndjxxbyxqtzqddtjtd"
  "yztgwscszqflshlglbcjbhdlyzjyckwtydylbnydsdsycctyszyyebgexhqddwnygyclxtdcystqmygzasccszzddlcclz"
  "rqxyyeljsbymxshztembbllyyllytdqyshymrqxkfkbfxnxsbychxbwjyhtqbpbsbwdzylkgzskyghqzjhhxjxgnljkzly"
  "ycdxlfwfghljgjybxblybxqpqgztzplncybxdjyqydymrbesjyyhkxxstmxrczzywxyhybmcflyzhqyzmqxdbxbzwzmslp"
  "dmyckfmzklzcyjycclhxfzlydqzpzygyjyzmzxdzfyfyttqtchgspczmlccytzxjcytjmkslpzhysnwllytpzctzzcktxd"
  "hxxtqcypksmqccyyazhtjpcylzlyjbjxtfnyljyynrxcylmmnxjsmybcsysslzylxjjqyldzdpqbfzzblfndsqkczfhhhg"
  "qmrdsxycstxnqqjpyjbfcxdyqfpnxejdgyqbsrcnfyyqpghyjdyzxgrhtkyleqdzntsmgklbsgbpyszbytjzsszjcssxzb"
  "hbscsbzczptqfzlqflypybbjgszmxxdjmthyskkbjtxhjcelbsmjyjzcxtmljyxrzzqscxxqptzxmkyxxxjcljprmyygad"
  "yskqlsadhrskqxzxztcghztlmlwxybwsycdbhjhcfcwzsxhytkzlxqshlyczjxtmplprcgltbzztlzjcyjgdtclglpllqp"
  "jmzpapxyzlkktkdnczzbnzctdqqzjyjgmctxltgcszlmlhbglkfwnwzhdxphlfmkydlgxdtwzfrjejctzhydxykshwfzcq"
  "shktmqqhtchymjdjskhxdjzbzzxympajqmsdbxlsklyynwrtsqlscbpdbsgzwyhtlkssswhzzlyytnxjgmjszsxfwnlsoz"
  "txgxlsammlbwldszylakqcqctmycfjbslxclzjclxxksbzqclhjphqplsxsckslnhpsfqqytxjjzlqldxzjjzdyydjnzpt"
  "fcdskjfsljhylzqjzlbthydgdjfdbyazxdzhzjnhhqbyknxjjqczmlljzkspldsclbblxklelxjlbjycxjxgcnlcqplzlz"
  "njtzljgyzdzpltqcssfdmnycxgbtjdcznbgbqyqjwgkfhtnbyqzqgbkpbbyzmtjdytblsqmbsxtbnpdxklemyycjynzdtl"
  "dykzzxddxhqshdgmzsjycctayrzlpwltlkxslzcggexclfxlkjrtlqjaqzncmbqdkkcxglczjzxjhptdjjmzqykqsecqzd"
  "shhadmlzfmmzbgntjnnlgbyjbrbtmlbyjdzxlcjlpldlpcqdhlhzlycblcxzcjadqlmzmmsshmybhbskkbhrsxxjmxsdzn"
  "zpxlbbragggfchgmsklltsjyycqlcskywyehywhbhqywbawykqldqftntkhqcgdqktgpkxhcpdhtwtmssyhbwcrwxhjmkm"
  "zngwtmlkfghkjyldyycxwhyeclqhkqhtdqhhffldxqwgzyydesbpkyrzpjfyyzjceqdzzdlattbbfjllcxdlmjsdxegygs"
  "jqxcfbxsszpdyzcxdnyxpfzydlyjccpltxlsxyzyrxcyysdylwwndsahjsygyhgywkaxtjzdaxysrltdjssaxfnejdxyzh"
  "lxlllzhzsjnyqyqqxyjghzgjcyjchzlycdshwsgczyjxcllnxzjjyyxnfsmwfpylcyllabwddhwdxjmcxztzpmlqzhsfhz"
  "ynztlldywlslxhymmylmbwwkyxyadtxylldjpybpwfxjmmmllhafdllaflbhhhbqqjtzjcqjjdjtffkmmmbythygdcqrdd"
  "wrqjxnbysnmzdbyytbjhpybygtjxaahgqdqtmystqxkbtsbkjlxrbeqqhqmjjbdjwtgtbxpgbktlgqxjjjcdhxqdwjlwrf"
  "mqgwqhckryswgbtgygbwsdwdwrfhwytjjxxxjyzyslphyypayxhydqkxshxyxeskqhywbdddpplcjlhqeewxksyyhdyplf"
  "jthkjltcyyhhjttpltzzcdlthqkcxqysteeywkyzyxxyysddjkllpwmcyhqgxyhcrmbxpllnqydqhxsxxwgdqbshyllpjj"
  "jthyjkyphthyyktyezyenmdshlcrpqfbgfxzbsbtlgxsjbswyysksflxlpplbbblbsfxfyzbsjssylpbbffffsscjdstzs"
  "xtryjcyffsytyzbjtbctsbsdhrtjjbytcxyjeylxcbnebjdsysyhgsjzbxbytfzwgenyhhthjhatfwgcstbgxklstywmtm"
  "byxjskzscdyjrcytwxzfhmymcxlznsdjtttxrycfyjsbsdyerxhljxbbdeynjghxgckgscymblxjmsznskgxfbnbbthfja"
  "afxyxfpxmyfhdtzcxzzpxrsywzdlybbjtyqwqjpzypzjznjpzjlztfysbttslmptzrtdxqsjehbzylzdhljsqmlhtxtjec"
  "xalzzspktlzkqqyfsygywpcpqfhqhytqxzkrsgtgsqczlptxcdyyzssqzslxlzmacbcqbzyxhbsxlzdltcdjtylzjyytpz"
  "ylltxjsjxhlbmytxcqrblzssfjzztnjydxmyjhlhpblcyxqjqqkzzscpzkswalqsblcczjsxgwwwygyatjbbctdkhqhkgt"
  "gpbkqyslbxbbckbmllxdzstbklggqkqlsbkkdfxrmdkbftpzfrtbbmferqgxkjpzsstlbzdpszqzsjthljqlzbpmsmmsxl"
  "qqnhknblrddnhxdhddjcyygyfqgzlgsygmjqgkhbpmxyxlytqwlwgcpbmjxcyzydrjbhtdjxeeshtmjsbyplwhlzffnypm"
  "hxqhpltbqpfbcwjdbygpnxtbfzjgsddtjshxeawzzyllttybwjkgxghlfkxdjtmszsqynzggswqsphtlsskmclzxyszqzx"
  "ncjdqgzdlfnykljcjllzlmzznhydsshthxzlzzbbhqzwwycrdhlyqqjbeyfsgxthsrxwqhwfslmssgzttyeyqqwrslalhm"
  "jtqjsmxqbjjzjxzyzkxbyqxbjxshzssfglxmxzxfghkzszggylclsarjxhslllmzxelglxydjytlfbhbpnlyzfbbhptgjk"
  "wetzhkjjxzxxglljlstgshjjyqlqzfkcgnndjsszfdbctwwseqfhqjbsaqtgypjlbxbmmywxgslzhglzgnyfljbyfdjfrg"
  "sfmbyzhqfbwjsyfyjjphzbyyzffwodgrlmftmlbzgycqxcdjygzyyyytytydwegazyhxjlzythlrmgrjxzclhneljjthtb"
  "wjybjjbxjjtjteekhwsljplpsfazpqqbdlqjjtyyqlyzkdksqjyyjzldqcgjjyzjsycmraqthtejmfctyhypkmhycwjdcf"
  "hyyxwshctxrljgjshccyyyjltkttytmxgtcjtzayyoczlylbszywjytsjyhbyshfjlygjxxtmzyyltxxypslxyjzyzyypn"
  "hmymdyylblhlsyygqllnjjymsoycbzgdlyxylcqyxtszegxhzglhwbljgeyxtwqmakbpqcgyshhegqcmwyywljyjhyyzll"
  "jjylhzyhmgsljljxcjjyclycjpcpzjzjmmylcjlnqljjjlxxjmlszljqlycmmhcfmmfpqqmfxlqmcffqmmmmhmznfhhjgt"
  "thhkhslnchhyqdxtmmqdcydyxyqmyqylddcyyydazdcymzydlzfffmmycqcwzzmabtbyctdmndzggdftypcgqyttssffwb"
  "dtzqssystwjjhjytsxxylbyqhwwhxezxwznnqzjzjjqjccchyyxbzxccyjtllcqxknjycyycynzzqyyoewyczdcjycchyj"
  "lbtzkycqwlpgpyllgkdldlgkgqbgychjxy";

}  // namespace pinyin_tables
// clang-format on
