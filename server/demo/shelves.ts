/**
 * What the demo merchant sells. One line a product family: its name, then its sizes as `size price xN pack`, the price
 * in cedis for one and N of them in a pack that is bought and sold as well. All brands are made up.
 */
export const SHELVES: Record<string, string> = {
  'Rice and grains': `
Adom jasmine rice: 1 kg 24 x20 bag; 5 kg 112 x5 bale; 25 kg 520
Savanna brown rice: 1 kg 21 x20 bag; 5 kg 98 x5 bale
Afram broken rice: 5 kg 86 x5 bale; 50 kg 790
Gari: 1 kg 14 x10 bag; 3 kg 40 x5 bag
Dried maize: 1 kg 9 x25 bag; 5 kg 42 x5 bag
Black-eyed beans: 1 kg 22 x20 bag; 5 kg 105 x5 bag
Shelled groundnuts: 500 g 16 x20 bag; 1 kg 31 x10 bag
Millet flour: 1 kg 17 x10 bag
Cassava flour: 1 kg 13 x10 bag; 5 kg 60 x5 bag
Soya beans: 1 kg 15 x20 bag`,
  'Flour and baking': `
Golden Sheaf flour: 1 kg 15 x10 bale; 5 kg 70 x5 bale; 50 kg 640
Rise & Shine baking powder: 50 g 3.5 x24 box; 100 g 6 x24 box
Rise & Shine yeast: 11 g 2.5 x50 box; 500 g 46 x20 carton
Kwahu margarine: 250 g 13 x24 carton; 450 g 22 x12 carton; 1 kg 45 x6 carton
Icing sugar: 500 g 18 x20 carton
Vanilla flavour: 28 ml 5 x12 box`,
  'Cooking oil': `
Sunhill vegetable oil: 500 ml 19 x24 carton; 1 l 36 x12 carton; 3 l 102 x4 carton; 5 l 165 x4 carton; 25 l 790
Red palm oil: 1 l 32 x12 carton; 5 l 150 x4 carton; 25 l 710
Groundnut oil: 1 l 48 x12 carton
Coconut oil: 500 ml 35 x12 carton`,
  'Tomato and sauces': `
Nkunim tomato paste: 70 g 4 x50 carton; 210 g 10 x24 carton; 400 g 18 x24 carton; 2.2 kg 78 x6 carton
Nkunim tomato mix: 70 g 3.5 x50 carton; 400 g 15 x24 carton
Volta Fire hot pepper sauce: 150 ml 12 x24 carton; 330 ml 22 x12 carton
Creamy Day mayonnaise: 237 ml 20 x12 carton; 473 ml 36 x12 carton; 946 ml 65 x6 carton
Creamy Day ketchup: 340 g 21 x12 carton`,
  'Tinned fish and meat': `
Blue Anchor sardines in oil: 125 g 13 x50 carton
Blue Anchor sardines in tomato: 125 g 12 x50 carton
Blue Anchor mackerel in tomato: 155 g 13 x50 carton; 425 g 29 x24 carton
Blue Anchor tuna flakes: 160 g 19 x48 carton
Herdsman corned beef: 198 g 30 x24 carton; 340 g 46 x24 carton
Herdsman luncheon meat: 340 g 35 x24 carton
Baked beans: 415 g 17 x24 carton`,
  'Milk and dairy': `
Akoma evaporated milk: 160 g 8.5 x48 carton; 410 g 18 x24 carton
Akoma condensed milk: 1 kg 42 x12 carton; 390 g 19 x24 carton
Akoma milk powder: 20 g 3 x100 carton; 400 g 52 x12 carton; 900 g 112 x6 carton
Choco Calf drink: 180 ml 7 x24 carton; 1 l 27 x12 carton
Hilltop yoghurt: 250 ml 9 x12 tray; 500 ml 16 x12 tray
Hilltop butter: 227 g 34 x20 carton
Portioned cheese spread: 120 g 22 x24 carton`,
  'Tea, coffee and cocoa': `
Mampong cocoa drink: 20 g 2.5 x120 carton; 200 g 24 x24 carton; 400 g 45 x12 carton; 900 g 92 x6 carton
Strong Start malt drink powder: 20 g 2.5 x120 carton; 400 g 48 x12 carton; 1 kg 108 x6 carton
Dawn tea bags: 25 bags 9 x48 carton; 50 bags 17 x24 carton; 100 bags 31 x24 carton
Ginger tea: 20 bags 14 x24 carton
First Light instant coffee: 2 g 1 x240 carton; 50 g 24 x24 carton; 100 g 43 x12 carton
Three-in-one coffee: 20 g 2 x100 carton`,
  'Sugar and salt': `
White sugar: 500 g 9 x20 bag; 1 kg 17 x10 bag; 50 kg 780
Brown sugar: 1 kg 18 x10 bag
Sugar cubes: 500 g 14 x20 carton
Iodated salt: 400 g 2.5 x25 bag; 1 kg 5 x20 bag
Forest Gold honey: 350 g 38 x12 carton; 1 kg 95 x6 carton`,
  'Biscuits and sweets': `
Happy Hour cream biscuits: 40 g 2 x48 carton; 150 g 8 x24 carton
Digestive biscuits: 250 g 15 x24 carton
Cabin biscuits: 45 g 2 x48 carton; 300 g 12 x20 carton
Osu Bakers shortbread: 200 g 18 x24 carton
Plantain chips: 50 g 4 x40 bag; 150 g 11 x20 bag
Mint sweets: 50 pieces 12 x24 carton
Toffees: 100 pieces 18 x20 carton
Chewing gum: 10 pieces 3 x40 box
Tetteh milk chocolate: 50 g 12 x24 box; 100 g 22 x24 box
Popcorn: 80 g 5 x30 bag`,
  'Soft drinks': `
Kola Star: 300 ml 5 x24 crate; 500 ml 7.5 x12 pack; 1.5 l 16 x6 pack
Orange Star: 300 ml 5 x24 crate; 500 ml 7.5 x12 pack; 1.5 l 16 x6 pack
Lemon Star: 300 ml 5 x24 crate; 500 ml 7.5 x12 pack
Bissap: 330 ml 8 x12 pack
Elmina ginger beer: 300 ml 6 x24 crate
Lightning energy drink: 250 ml 10 x24 carton; 500 ml 16 x12 pack
Royal Stool malt: 330 ml 9 x24 carton; 500 ml 13 x12 pack`,
  'Water and juice': `
Aburi spring water: 500 ml 2.5 x24 pack; 750 ml 3.5 x15 pack; 1.5 l 5 x12 pack; 19 l 28
Sachet water: 500 ml 0.5 x30 bag
Nsawam pineapple juice: 250 ml 8 x24 carton; 1 l 25 x12 carton
Nsawam mango juice: 250 ml 8 x24 carton; 1 l 25 x12 carton
Nsawam orange juice: 1 l 26 x12 carton
Fruit squash: 1 l 29 x12 carton
Coconut water: 330 ml 12 x24 carton`,
  'Noodles and pasta': `
Quick Bowl chicken noodles: 70 g 4 x40 carton; 120 g 6.5 x30 carton
Quick Bowl vegetable noodles: 70 g 4 x40 carton
Quick Bowl shrimp noodles: 70 g 4 x40 carton
La Costa spaghetti: 250 g 8 x40 carton; 500 g 14 x20 carton
La Costa macaroni: 500 g 14 x20 carton
Couscous: 500 g 19 x20 carton
Rice noodles: 400 g 21 x24 carton
Lasagne sheets: 500 g 29 x12 carton`,
  Seasoning: `
Tasty Pot chicken cubes: 10 g 0.5 x100 pack; 50 cubes 19 x24 carton
Tasty Pot shrimp cubes: 10 g 0.5 x100 pack; 50 cubes 19 x24 carton
Curry powder: 5 g 1 x60 box; 100 g 12 x24 carton
Dried thyme: 10 g 2.5 x48 box
Ground black pepper: 50 g 9 x24 carton
Dried powdered fish: 100 g 14 x20 carton
Garlic powder: 100 g 13 x24 carton
Soy sauce: 150 ml 11 x24 carton; 500 ml 26 x12 carton
White vinegar: 500 ml 10 x24 carton
Bay leaves: 10 g 3 x48 box
Dried chilli: 50 g 6 x24 carton`,
  'Baby care': `
Little Drum nappies: size 2 (40 pieces) 68 x4 bale; size 3 (36 pieces) 70 x4 bale; size 4 (32 pieces) 72 x4 bale
Baby wipes: 80 pieces 16 x24 carton
First Spoon baby cereal: 50 g 6 x60 carton; 400 g 42 x12 carton
First Spoon baby milk: 400 g 88 x12 carton
Baby oil: 200 ml 24 x12 carton
Baby powder: 200 g 20 x24 carton
Feeding bottle: 1 piece 22 x12 dozen`,
  'Soap and bathing': `
Shea & lime soap: 75 g 5 x72 carton; 150 g 9 x48 carton
African black soap: 200 g 14 x24 carton
Guardian medicated soap: 80 g 7 x72 carton; 175 g 13 x48 carton
Shea Touch body lotion: 200 ml 22 x24 carton; 400 ml 38 x12 carton
Shea butter: 250 g 18 x24 carton
Petroleum jelly: 50 g 6 x72 carton; 250 g 20 x24 carton
Bath sponge: 1 piece 10 x12 dozen
Shower gel: 400 ml 34 x12 carton`,
  'Mouth and hair': `
Bright Day toothpaste: 50 g 6 x72 carton; 100 g 11 x48 carton; 140 g 15 x48 carton
Medium toothbrush: 1 piece 5 x12 dozen
Mouthwash: 250 ml 26 x12 carton
Hair relaxer: 1 kit 32 x12 carton
Shampoo: 250 ml 28 x12 carton
Hair food: 125 g 16 x24 carton
Shaving sticks: 5 pieces 10 x24 box
Comb: 1 piece 4 x12 dozen
Deodorant roll-on: 50 ml 21 x24 carton`,
  Laundry: `
Brilliant washing powder: 30 g 1.5 x120 carton; 200 g 7 x36 carton; 500 g 16 x24 carton; 1 kg 30 x12 carton; 5 kg 138 x2 carton
Yellow bar soap: 250 g 7 x36 carton; 1 kg 25 x12 carton
Whitecap bleach: 500 ml 10 x24 carton; 1 l 18 x12 carton; 5 l 70 x4 carton
Fabric softener: 500 ml 19 x12 carton
Starch: 200 g 8 x24 carton
Clothes pegs: 24 pieces 11 x12 dozen`,
  'House cleaning': `
Sparkle dish liquid: 500 ml 15 x24 carton; 1 l 27 x12 carton
Pine floor cleaner: 500 ml 19 x12 carton; 1 l 34 x12 carton
Toilet cleaner: 500 ml 20 x12 carton
Scouring powder: 500 g 12 x24 carton
Sponge scourers: 3 pieces 6 x24 box
Nightwatch insect spray: 300 ml 28 x24 carton; 600 ml 46 x12 carton
Mosquito coils: 10 pieces 8 x60 carton
Air freshener: 300 ml 23 x12 carton
Soft broom: 1 piece 35 x12 dozen
Rubber gloves: 1 pair 12 x12 dozen`,
  'Paper and hygiene': `
Soft Cloud toilet roll: 1 roll 3 x48 bale; 4 rolls 11 x12 bale; 10 rolls 26 x6 bale
Kitchen towel: 2 rolls 17 x12 bale
Pocket tissues: 10 packs 12 x24 carton
Paper napkins: 100 pieces 10 x24 carton
Lady Day sanitary pads: 8 pieces 12 x48 carton; 16 pieces 22 x24 carton
Cotton wool: 100 g 10 x24 carton
Face tissues: 150 pieces 14 x24 carton
Hand sanitiser: 100 ml 12 x48 carton; 500 ml 35 x12 carton`,
  'Kitchen and household': `
Aluminium foil: 8 m 16 x24 carton
Cling film: 30 m 18 x24 carton
Disposable cups: 50 pieces 14 x40 carton
Takeaway packs: 50 pieces 30 x10 carton
Matches: 10 boxes 5 x100 carton
Candles: 6 pieces 12 x30 carton
Charcoal: 5 kg 22
Batteries AA: 4 pieces 14 x24 box
Batteries D: 2 pieces 16 x24 box
Torch: 1 piece 25 x12 dozen
LED bulb 9 W: 1 piece 18 x50 carton
Black polythene bags: 100 pieces 13 x50 bale
Padlock 50 mm: 1 piece 38 x12 dozen`,
  'School and office': `
Exercise book 40 leaves: 1 piece 4 x120 carton
Note book A4: 1 piece 16 x48 carton
Blue ballpoint pen: 1 piece 2 x50 box
Pencil HB: 1 piece 1 x12 dozen
Mathematical set: 1 piece 18 x24 box
Eraser: 1 piece 1.5 x40 box
Crayons: 12 pieces 10 x24 box
Copy paper A4: 500 sheets 62 x5 carton
Glue: 50 ml 7 x24 box
Sticky tape: 1 roll 5 x36 box
Brown envelopes A4: 10 pieces 9 x25 box
Permanent marker: 1 piece 6 x12 dozen`,
  'Eggs, meat and fish': `
Eggs: 6 pieces 13; 30 pieces 58 x12 crate
Frozen chicken thighs: 1 kg 46 x10 carton
Frozen whole chicken: 1.3 kg 72 x10 carton
Frozen mackerel: 1 kg 38 x20 carton
Smoked herring: 500 g 30 x10 carton
Beef sausages: 340 g 34 x20 carton; 1 kg 88 x10 carton
Frozen gizzards: 1 kg 52 x10 carton`,
  'Breakfast and snacks': `
Corn flakes: 30 g 4 x48 carton; 250 g 26 x16 carton; 500 g 46 x12 carton
Rolled oats: 400 g 23 x24 carton; 1 kg 52 x12 carton
Hilltop peanut butter: 250 g 17 x24 carton; 510 g 31 x12 carton
Pineapple jam: 340 g 24 x12 carton
Butter bread: 1 loaf 15
Tea bread: 1 loaf 12
Roasted groundnuts: 60 g 4 x40 bag; 200 g 12 x20 bag
Coconut sweets: 10 pieces 6 x30 bag`,
  'Phone and power': `
Airtime card GHS 5: 1 piece 5 x100 pack
Airtime card GHS 10: 1 piece 10 x100 pack
USB-C phone charger: 1 piece 35 x20 box
USB cable: 1 piece 15 x50 box
Earphones: 1 piece 20 x50 box
Four-way extension board: 1 piece 65 x20 carton
Power bank 10000 mAh: 1 piece 140 x20 carton`,
  'Hardware and garden': `
Bucket 20 l: 1 piece 32 x12 dozen
Plastic basin: 1 piece 24 x12 dozen
Washing line 10 m: 1 piece 12 x12 dozen
Cutlass: 1 piece 45 x12 dozen
Wire nails: 1 kg 20 x20 carton
Super glue: 3 g 5 x48 box
Insulating tape: 1 roll 6 x100 carton
Rat trap: 1 piece 15 x12 dozen
Jerrycan 25 l: 1 piece 40 x12 dozen
Garden hoe: 1 piece 48 x12 dozen
Paint brush 3 inch: 1 piece 13 x12 dozen`,
  'Sold by weight': `
Fresh tomatoes: 1 kg 22
Red onions: 1 kg 18.5
Sweet oranges: 1 kg 9
Fresh pepper: 1 kg 34`,
};
