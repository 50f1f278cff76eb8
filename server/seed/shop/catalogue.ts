/*
 * Holds the shops of the seeded marketplace as compact recipes instead of finished goods. A shop
 * supplies name prefixes and product lines; the seeding code makes one product for each ending in
 * a line, and derives its price, colours and options from its running number and its position in
 * the line. Order therefore matters: inserting or moving an entry renumbers the products after it,
 * which changes their pictures and prices. The seeding doesn't check ranges or empty lists, so
 * whoever edits the data has to keep them valid.
 */
import type { GoodsKind } from '../../pictures/goods/goods'

/**
 * A recipe for as many products as there are `features`. The position of an ending, counted from
 * 0, decides which options its product offers: colours are left out at position 5, and `choice` at
 * positions 1 and 4. A coloured line with a choice and six endings thus gives three products with
 * both options (0, 2 and 3), two with colours only (1 and 4) and one with the choice only (5). A
 * product left with no option has a single variant.
 */
export interface ProductLine {
  /**
   * Selects the drawing used for the pictures. The kind `mug` has a second effect: a shop with
   * such a line also receives the three goods that tests look for. Giving another shop a mug line
   * would create those goods twice, under the same names.
   */
  kind: GoodsKind
  /**
   * Stands between the prefix and the ending in the product name, with a space before the ending.
   * It is also stored as the `kind` of the goods, which is not the same value as `kind` here.
   */
  noun: string
  /** Endings of product names. Each is used for one product. */
  features: string[]
  /** Lowest and highest price in yuan */
  cash: [number, number]
  /** Whether buyers can choose a colour */
  coloured?: boolean
  /** Another option, such as the size. Each value costs `each` yuan more than the one before. */
  choice?: { name: string, values: string[], each?: number }
  /**
   * Attribute names and values, given to each product of the line. Seeding appends the packaging
   * and the place of dispatch, so these needn't be listed here.
   */
  about: [string, string][]
}

/**
 * A shop and what it sells. `owner` is stored as the seller's user id, and it also picks the
 * colour and seed of the logo and the last digit of the telephone number. The owner with id 20 is
 * not among the ten main users, so that shop relies on the other users being seeded as well.
 */
export interface SeededShop {
  title: string
  /** User id of the seller */
  owner: number
  description: string
  /**
   * Copied to the shop field by field. Province and city also form the place of dispatch of its
   * goods: 浙江省 and 杭州市 are joined to 浙江省杭州市. A municipality has the same name in both places, as
   * 北京市 does, and is then written once, so the two strings must match exactly.
   */
  at: [province: string, city: string, district: string, address: string]
  /**
   * Beginnings of product names, picked by position plus running number, modulo the length of the
   * list. Both grow by one from product to product, so the pick moves on by two: with six
   * prefixes, product 1 at position 0 takes index 1, and product 2 at position 1 takes index 3. An
   * empty list would put the word "undefined" into the names.
   */
  prefixes: string[]
  /**
   * Needs at least one line, because the logo is drawn from the kind of the first. Putting another
   * line first therefore changes the logo too.
   */
  lines: ProductLine[]
}

/**
 * Without `each`, the step in price counts as 0, so XL costs the same as S. Combined with three
 * colours, the four sizes give 12 combinations, of which seeding keeps 11. Several clothing lines
 * refer to this one object, so a change here reaches all of them.
 */
const SIZES = { name: '尺码', values: ['S', 'M', 'L', 'XL'] }

/**
 * The first backpack shows how an entry is worked out, given that no goods exist yet. It has
 * running number 1, for which the spread is 45 of 100, so its base price is 129 + 240 × 0.45 = 237
 * yuan. Sold for money, it costs 237.9 with 28L, 277.9 with 35L and 317.9 with 45L. Three colours
 * and three capacities make nine combinations, and the last is dropped. To leave the existing
 * goods as they are, add new shops at the end.
 */
export const CATALOGUE: SeededShop[] = [
  { title: '山野集户外', owner: 2, description: '把周末交给山和风。每一件都先跟我们走过三条线路。', at: ['浙江省', '杭州市', '西湖区', '龙井路18号'], prefixes: ['轻量', '防泼水', '徒步', '露营', '城市通勤', '大容量'], lines: [
    { kind: 'backpack', noun: '户外背包', features: ['透气背负系统双肩登山包', '旅行电脑双肩包', '多口袋收纳背包', '附防雨罩骑行包', '背包客行李包', '可折叠随身包'], cash: [129, 369], coloured: true, choice: { name: '容量', values: ['28L', '35L', '45L'], each: 40 }, about: [['材质', '高密尼龙'], ['背负', '透气悬浮']] },
    { kind: 'tent', noun: '帐篷', features: ['双人三季速开', '加厚防暴雨家庭款', '铝杆双层', '公园遮阳天幕', '含地席防蚊款', '冬季雪裙款'], cash: [199, 899], coloured: true, about: [['适合人数', '2-3人'], ['防水指数', '3000mm']] },
    { kind: 'bottle', noun: '运动水壶', features: ['316不锈钢保温', '大口径便携吸管杯', '真空保冷车载杯', '提环防漏款', '冰川系列', '儿童轻巧款'], cash: [49, 139], coloured: true, choice: { name: '容量', values: ['500ml', '750ml', '1L'], each: 15 }, about: [['内胆', '316不锈钢'], ['保温', '12小时']] },
    { kind: 'boots', noun: '登山鞋', features: ['高帮防滑耐磨', '中帮透气徒步靴', '雪地加绒款', '头层牛皮工装靴', '轻便越野款', '情侣款'], cash: [239, 599], coloured: true, choice: { name: '鞋码', values: ['38', '39', '40', '41', '42', '43'] }, about: [['鞋底', '耐磨橡胶'], ['鞋面', '反绒牛皮']] },
    { kind: 'chair', noun: '折叠椅', features: ['克米特椅实木扶手', '钓鱼写生便携凳', '加高靠背款', '双人沙发椅', '承重150公斤款', '阳台休闲款'], cash: [79, 259], coloured: true, about: [['承重', '120公斤'], ['收纳', '附便携袋']] },
    { kind: 'lantern', noun: '营地灯', features: ['复古氛围马灯', '充电续航48小时', '三档调光帐篷灯', '可挂烛光款', '防水应急款', '桌面小夜灯'], cash: [59, 189], coloured: true, about: [['续航', '48小时'], ['防水', 'IPX5']] },
    { kind: 'umbrella', noun: '晴雨伞', features: ['黑胶防晒折叠', '长柄抗风木柄', '十骨加固全自动', '胶囊迷你伞', '双人大伞面', '反向收纳款'], cash: [39, 129], coloured: true, about: [['伞骨', '10骨'], ['防晒', 'UPF50+']] },
  ] },
  { title: '素色衣橱', owner: 4, description: '少一点，穿久一点。原创设计，棉麻为主。', at: ['浙江省', '杭州市', '上城区', '中山南路77号'], prefixes: ['法式', '复古', '宽松', '新款', '纯棉', '小众设计感'], lines: [
    { kind: 'dress', noun: '连衣裙', features: ['波点收腰中长款', '茶歇碎花吊带裙', '度假风大摆裙', '通勤气质显瘦款', '夏季雪纺长裙', '圆领A字裙'], cash: [119, 399], coloured: true, choice: SIZES, about: [['面料', '天丝棉'], ['版型', '收腰']] },
    { kind: 'tshirt', noun: 'T恤', features: ['重磅圆领短袖', '山野印花款', '凉感速干款', '情侣基础打底衫', '落肩半袖上衣', '不变形圆领款'], cash: [39, 129], coloured: true, choice: SIZES, about: [['面料', '260克重磅棉'], ['领型', '圆领']] },
    { kind: 'hoodie', noun: '卫衣', features: ['连帽加绒款', '慵懒风薄款', '美式宽肩款', '拉毛保暖款', '口袋休闲款', '情侣同款'], cash: [99, 269], coloured: true, choice: SIZES, about: [['面料', '毛圈棉'], ['厚度', '适中']] },
    { kind: 'trousers', noun: '直筒裤', features: ['高腰显瘦牛仔裤', '垂感阔腿裤', '工装休闲裤', '九分烟管裤', '加绒保暖款', '微喇拖地裤'], cash: [89, 239], coloured: true, choice: { name: '腰围', values: ['26', '27', '28', '29', '30'] }, about: [['面料', '弹力丹宁'], ['裤长', '九分']] },
    { kind: 'cap', noun: '棒球帽', features: ['刺绣硬顶款', '软顶遮阳款', '大头围显脸小款', '水洗做旧款', '夏季透气款', '字母鸭舌帽'], cash: [29, 89], coloured: true, about: [['帽围', '可调节'], ['帽檐', '弯檐']] },
    { kind: 'scarf', noun: '围巾', features: ['羊毛混纺流苏款', '纯色加厚披肩', '空调房薄款', '手工粗针款', '礼盒装', '情侣百搭款'], cash: [59, 259], coloured: true, about: [['成分', '羊毛70%'], ['尺寸', '200×70cm']] },
    { kind: 'sneakers', noun: '帆布鞋', features: ['低帮百搭板鞋', '厚底增高款', '经典硫化鞋', '一脚蹬懒人款', '学生小白鞋', '撞色饼干鞋'], cash: [79, 229], coloured: true, choice: { name: '鞋码', values: ['36', '37', '38', '39', '40', '41'] }, about: [['鞋底', '硫化橡胶'], ['鞋面', '12安帆布']] },
    { kind: 'tote', noun: '帆布包', features: ['单肩大容量托特包', '拉链通勤款', '学生上课书袋', '购物环保袋', '刺绣叶子款', '可放电脑款'], cash: [29, 119], coloured: true, about: [['材质', '16安帆布'], ['尺寸', '38×35cm']] },
  ] },
  { title: '暖光家居馆', owner: 20, description: '给家里添一盏灯，也添一点花。', at: ['江苏省', '苏州市', '姑苏区', '平江路126号'], prefixes: ['北欧', '原木风', '奶油风', '手作', '日式', '极简'], lines: [
    { kind: 'lamp', noun: '台灯', features: ['卧室床头护眼款', '布艺灯罩阅读灯', '实木触控调光款', '氛围小夜灯', '拉线复古款', '书桌学习款'], cash: [89, 329], coloured: true, about: [['光源', 'LED暖白'], ['调光', '三档']] },
    { kind: 'cushion', noun: '抱枕', features: ['沙发靠垫含芯', '刺绣麦穗款', '办公室护腰款', '天鹅绒方枕', '可拆洗棉麻款', '飘窗大靠背'], cash: [29, 99], coloured: true, choice: { name: '尺寸', values: ['45×45cm', '50×50cm', '60×60cm'], each: 10 }, about: [['填充', '羽丝绒'], ['面料', '棉麻']] },
    { kind: 'vase', noun: '陶瓷花瓶', features: ['客厅插花摆件', '窄口单枝款', '水培玻璃釉款', '干花组合装', '餐桌小花器', '落地大号款'], cash: [39, 259], coloured: true, about: [['工艺', '手工拉坯'], ['釉面', '哑光']] },
    { kind: 'candle', noun: '香薰蜡烛', features: ['雪松与琥珀', '白茶与栀子', '橙花与海盐', '生日伴手礼', '无烟大豆蜡', '卧室助眠款'], cash: [39, 169], coloured: true, about: [['蜡基', '天然大豆蜡'], ['燃烧', '约40小时']] },
    { kind: 'clock', noun: '挂钟', features: ['静音扫秒客厅钟', '实木边框款', '免打孔卧室钟', '大字看得清款', '厨房小圆钟', '装饰艺术款'], cash: [69, 239], coloured: true, about: [['机芯', '静音扫秒'], ['直径', '30cm']] },
    { kind: 'plant', noun: '绿植盆栽', features: ['虎尾兰净化空气', '办公桌好养款', '含盆含土直发', '北阳台耐阴款', '乔迁送礼款', '懒人水培款'], cash: [19, 129], coloured: true, about: [['养护', '每周一次水'], ['光照', '散射光']] },
    { kind: 'towel', noun: '纯棉毛巾', features: ['三条装柔软吸水', '加厚洗脸巾', '儿童小方巾', '酒店同款', '速干运动巾', '浴巾礼盒'], cash: [19, 89], coloured: true, about: [['材质', '新疆长绒棉'], ['数量', '3条']] },
    { kind: 'basket', noun: '收纳篮', features: ['藤编脏衣篮', '玩具零食筐', '带衬布野餐篮', '桌面杂物篮', '阳台洗衣款', '可叠放款'], cash: [29, 129], coloured: true, about: [['材质', '手编藤条'], ['内衬', '可拆洗']] },
  ] },
  { title: '小满厨房', owner: 10, description: '人间烟火气，从一口好锅开始。', at: ['广东省', '潮州市', '湘桥区', '牌坊街31号'], prefixes: ['手作', '家用', '日式', '加厚', '轻奢', '小户型'], lines: [
    { kind: 'mug', noun: '马克杯', features: ['早餐咖啡杯', '带盖带勺款', '情侣对杯', '大容量水杯', '办公室茶杯', '窑变釉款'], cash: [19, 79], coloured: true, about: [['容量', '380ml'], ['材质', '高温陶瓷']] },
    { kind: 'pan', noun: '平底锅', features: ['麦饭石不粘款', '煎蛋小奶锅', '电磁炉通用款', '牛排专用厚底锅', '少油烟款', '木柄防烫款'], cash: [59, 259], coloured: true, choice: { name: '尺寸', values: ['20cm', '24cm', '28cm'], each: 20 }, about: [['涂层', '麦饭石'], ['锅底', '复合底']] },
    { kind: 'casserole', noun: '珐琅锅', features: ['炖汤焖烧锅', '一人食小汤锅', '铸铁双耳款', '母婴辅食款', '明火专用款', '家庭大容量款'], cash: [139, 599], coloured: true, about: [['材质', '铸铁珐琅'], ['容量', '3.5L']] },
    { kind: 'teapot', noun: '茶壶', features: ['功夫茶单壶', '耐热过滤款', '围炉煮茶款', '下午茶套装', '侧把急须', '礼盒装'], cash: [69, 329], coloured: true, about: [['容量', '600ml'], ['过滤', '一体陶瓷']] },
    { kind: 'lunchbox', noun: '便当盒', features: ['双层分隔可微波', '上班族带饭款', '减脂餐饭盒', '学生保温款', '野餐水果盒', '配餐具收纳袋'], cash: [29, 119], coloured: true, about: [['材质', '食品级PP'], ['层数', '2层']] },
    { kind: 'bowl', noun: '陶瓷碗', features: ['家用米饭碗四只装', '大号拉面碗', '高脚防烫款', '儿童餐碗', '釉下彩碗', '甜品碗'], cash: [19, 99], coloured: true, about: [['工艺', '釉下彩'], ['可用', '微波炉、洗碗机']] },
    { kind: 'kettle', noun: '电热水壶', features: ['控温显示款', '不锈钢快煮款', '细口手冲款', '宿舍小型款', '长时间保温款', '双层防烫款'], cash: [89, 299], coloured: true, about: [['容量', '1.5L'], ['功率', '1500W']] },
  ] },
  { title: '声研数码', owner: 3, description: '听得见细节，也听得进建议。', at: ['广东省', '深圳市', '南山区', '科技园南路9号'], prefixes: ['无线', '旗舰', '轻巧', '长续航', '学生', '办公'], lines: [
    { kind: 'headphones', noun: '头戴耳机', features: ['主动降噪款', 'Hi-Fi音乐款', '可折叠旅行款', '低延迟游戏款', '网课护耳款', '监听款'], cash: [199, 1299], coloured: true, about: [['续航', '40小时'], ['连接', '蓝牙5.3']] },
    { kind: 'earbuds', noun: '蓝牙耳机', features: ['半入耳舒适款', '通话降噪款', '运动防掉款', '迷你睡眠款', '双设备连接款', '高音质款'], cash: [99, 699], coloured: true, about: [['续航', '28小时'], ['防水', 'IPX4']] },
    { kind: 'speaker', noun: '蓝牙音箱', features: ['桌面低音炮', '户外便携款', '客厅家庭影院款', '复古皮质提手款', '防水浴室款', '双机互联款'], cash: [129, 999], coloured: true, about: [['功率', '30W'], ['续航', '15小时']] },
    { kind: 'keyboard', noun: '机械键盘', features: ['客制化热插拔款', '静音红轴款', '三模连接款', '糖果配色款', '87键紧凑款', '程序员款'], cash: [159, 699], coloured: true, choice: { name: '轴体', values: ['红轴', '茶轴', '青轴'] }, about: [['连接', '三模'], ['键帽', 'PBT']] },
    { kind: 'watch', noun: '智能手表', features: ['血氧心率监测款', '运动定位款', '女士小表盘款', '通话支付款', '儿童定位款', '两周续航款'], cash: [299, 1599], coloured: true, about: [['屏幕', '1.8英寸'], ['续航', '14天']] },
    { kind: 'powerbank', noun: '充电宝', features: ['自带线快充款', '可上飞机款', '超薄小巧款', '大容量露营款', '磁吸无线款', '双向快充款'], cash: [69, 259], coloured: true, choice: { name: '容量', values: ['10000mAh', '20000mAh'], each: 50 }, about: [['快充', '22.5W'], ['接口', 'USB-C']] },
    { kind: 'camera', noun: '微单相机', features: ['入门旅行套机', '复古胶片感款', '视频博主款', '学生第一台相机', '轻便定焦款', '高清家用款'], cash: [1999, 5999], coloured: true, about: [['像素', '2400万'], ['视频', '4K']] },
  ] },
  { title: '果然新鲜', owner: 5, description: '产地直发，今天摘，后天到。', at: ['江西省', '赣州市', '信丰县', '脐橙大道6号'], prefixes: ['产地直发', '精选', '当季', '孕妇儿童', '礼盒装', '整箱'], lines: [
    { kind: 'oranges', noun: '赣南脐橙', features: ['现摘现发甜橙', '大果伴手礼', '榨汁小果', '果园自留款', '坏果包赔', '纯甜无渣'], cash: [29, 89], choice: { name: '规格', values: ['3斤', '5斤', '10斤'], each: 18 }, about: [['产地', '江西赣州'], ['储存', '阴凉通风']] },
    { kind: 'apples', noun: '红富士苹果', features: ['脆甜多汁', '冰糖心大果', '早餐水果', '平安果礼盒', '丑苹果实惠款', '坏果包赔'], cash: [29, 99], choice: { name: '规格', values: ['3斤', '5斤', '9斤'], each: 16 }, about: [['产地', '山东烟台'], ['甜度', '14-16度']] },
    { kind: 'strawberries', noun: '奶油草莓', features: ['红颜大果', '顺丰冷链', '烘焙专用', '孩子最爱', '清晨现采', '白雪公主混装'], cash: [39, 129], about: [['产地', '安徽长丰'], ['储存', '冷藏三天']] },
    { kind: 'honey', noun: '百花蜂蜜', features: ['秦岭土蜂蜜', '结晶天然蜜', '早晚冲饮款', '洋槐蜜', '送长辈礼盒', '农家自产'], cash: [39, 169], about: [['产地', '陕西秦岭'], ['净含量', '500克']] },
    { kind: 'tea', noun: '绿茶', features: ['明前龙井罐装', '高山云雾', '茉莉花茶', '口粮茶', '办公室冷泡款', '新茶尝鲜装'], cash: [39, 399], choice: { name: '规格', values: ['100克', '250克'], each: 60 }, about: [['等级', '特级'], ['采摘', '清明前']] },
    { kind: 'coffee', noun: '咖啡豆', features: ['云南日晒花果香', '意式拼配深烘', '手冲中度烘焙', '埃塞柑橘调', '低因款', '挂耳组合装'], cash: [39, 139], choice: { name: '规格', values: ['227克', '454克'], each: 35 }, about: [['产地', '云南保山'], ['烘焙', '下单后烘焙']] },
    { kind: 'cookies', noun: '黄油曲奇', features: ['巧克力豆款', '下午茶小饼干', '办公室零食桶', '低糖款', '手工现烤', '节日伴手礼'], cash: [19, 79], about: [['口味', '原味黄油'], ['保质期', '90天']] },
  ] },
  { title: '纸间文具铺', owner: 6, description: '画画的人开的店。包裹里会有一张小卡片。', at: ['四川省', '成都市', '锦江区', '镋钯街42号'], prefixes: ['手账', '文艺', '插画师同款', '复古', '学生', '礼物'], lines: [
    { kind: 'notebook', noun: '笔记本', features: ['布面硬壳方格本', '每日计划本', '空白速写本', '绑带商务款', '便携小本', '活页可替换款'], cash: [15, 89], coloured: true, choice: { name: '内页', values: ['方格', '横线', '空白'] }, about: [['纸张', '100克道林纸'], ['页数', '192页']] },
    { kind: 'pen', noun: '钢笔', features: ['练字用细尖款', '商务签字款', '透明示范款', '刻字礼盒款', '新手入门款', '可换墨囊款'], cash: [29, 299], coloured: true, about: [['笔尖', 'EF'], ['上墨', '旋转吸墨器']] },
    { kind: 'books', noun: '绘本套装', features: ['亲子共读三册', '自然观察系列', '睡前故事集', '双语启蒙款', '插画师作品集', '古诗里的四季'], cash: [39, 159], coloured: true, about: [['装帧', '精装'], ['适合年龄', '3岁以上']] },
    { kind: 'paints', noun: '固体水彩', features: ['旅行便携写生盒', '八色新手款', '大师级颜料', '儿童可水洗款', '配画笔套装', '莫兰迪色系'], cash: [29, 239], coloured: true, choice: { name: '色数', values: ['12色', '24色', '36色'], each: 30 }, about: [['类型', '固体水彩'], ['配件', '附画笔']] },
  ] },
  { title: '毛球日常', owner: 8, description: '一只猫监制的宠物用品店。', at: ['北京市', '北京市', '朝阳区', '酒仙桥路10号'], prefixes: ['猫咪', '四季通用', '小型犬', '加厚', '多猫家庭', '幼猫'], lines: [
    { kind: 'catbed', noun: '宠物窝', features: ['可拆洗深睡窝', '夏凉冬暖款', '半封闭安全感款', '老年猫护骨款', '大号加厚款', '沙发边款'], cash: [49, 169], coloured: true, choice: { name: '尺寸', values: ['小号', '中号', '大号'], each: 20 }, about: [['面料', '短毛绒'], ['清洗', '可拆洗']] },
    { kind: 'petfood', noun: '冻干粮', features: ['鸡肉鲜肉款', '美毛鱼油款', '挑食专用款', '绝育控重款', '试吃装', '高蛋白款'], cash: [39, 299], choice: { name: '规格', values: ['500克', '1.5公斤', '5公斤'], each: 90 }, about: [['蛋白', '≥40%'], ['适合', '全阶段']] },
    { kind: 'petbowl', noun: '宠物碗', features: ['陶瓷防打翻', '斜口护颈款', '慢食碗', '双碗架高款', '大口径款', '易清洗款'], cash: [19, 89], coloured: true, about: [['材质', '陶瓷'], ['底部', '防滑垫']] },
  ] },
]
