import { expect, test } from "vitest";
import { htmlToFragment } from "./fragments.ts";
import { mathToTex } from "./mathToTex.ts";

test.each([
  [
    String.raw`x_1^2+\sqrt[3]{10^{-3}}`,
    "<msubsup><mi>x</mi><mn>1</mn><mn>2</mn></msubsup><mo>+</mo><mroot><msup><mn>10</mn><mrow><mo>−</mo><mn>3</mn></mrow></msup><mn>3</mn></mroot>",
  ],
  [
    String.raw`\lim_{x→0}\frac{\sin x}{x}`,
    "<munder><mrow><mi>lim</mi><mo>\u2061</mo></mrow><mrow><mi>x</mi><mo>→</mo><mn>0</mn></mrow></munder><mfrac><mrow><mi>sin</mi><mo>\u2061</mo><mi>x</mi></mrow><mi>x</mi></mfrac>",
  ],
  [
    String.raw`\sum_{i=1}^na_i`,
    "<munderover><mo>∑</mo><mrow><mi>i</mi><mo>=</mo><mn>1</mn></mrow><mi>n</mi></munderover><msub><mi>a</mi><mi>i</mi></msub>",
  ],
  [
    String.raw`{\left(\begin{matrix}a&b\\c&d\end{matrix}\right)}^2`,
    '<msup><mrow><mo fence="true">(</mo><mtable columnalign="center center"><mtr><mtd><mi>a</mi></mtd><mtd><mi>b</mi></mtd></mtr><mtr><mtd><mi>c</mi></mtd><mtd><mi>d</mi></mtd></mtr></mtable><mo fence="true">)</mo></mrow><mn>2</mn></msup>',
  ],
  [
    String.raw`|x|=\left\{\begin{array}{ll}x&\text{if }x>0\\-x&\text{else}\end{array}\right.`,
    '<mi>∣</mi><mi>x</mi><mi>∣</mi><mo>=</mo><mrow><mo fence="true">{</mo><mtable columnalign="left left"><mtr><mtd><mi>x</mi></mtd><mtd><mtext>if </mtext><mi>x</mi><mo>&gt;</mo><mn>0</mn></mtd></mtr><mtr><mtd><mo>−</mo><mi>x</mi></mtd><mtd><mtext>else</mtext></mtd></mtr></mtable></mrow>',
  ],
  [
    String.raw`\begin{aligned}a&=50\%\end{aligned}`,
    '<mtable columnalign="right left"><mtr><mtd class="mtr-glue"></mtd><mtd><mi>a</mi></mtd><mtd><mrow></mrow><mo>=</mo><mn>50</mn><mi>%</mi></mtd><mtd class="mtr-glue"></mtd><mtd class="mml-eqn-num"></mtd></mtr></mtable>',
  ],
  [
    String.raw`\hat{x}∈\mathbb{R},\underset{\underline{n}}{\underbrace{a}}`,
    '<mover><mi>x</mi><mo>^</mo></mover><mo>∈</mo><mi mathvariant="double-struck">R</mi><mo>,</mo><munder><munder><mi>a</mi><mo>⏟</mo></munder><munder><mi>n</mi><mo>‾</mo></munder></munder>',
  ],
  [
    String.raw`\mathrm{mod}\,{x^a}^b`,
    '<mi mathvariant="normal">m</mi><mi mathvariant="normal">o</mi><mi mathvariant="normal">d</mi><mtext>\u2009</mtext><msup><msup><mi>x</mi><mi>a</mi></msup><mi>b</mi></msup>',
  ],
  [
    String.raw`\text{Erlös}=\phantom{x}0{,}5\,\overrightarrow{AB}+\vec{a}`,
    '<mtext>Erl</mtext><mover><mtext>o</mtext><mo>¨</mo></mover><mtext>s</mtext><mo>=</mo><mphantom><mi>x</mi></mphantom><mn>0,5</mn><mspace width="0.167em"></mspace><mover><mrow><mi>A</mi><mi>B</mi></mrow><mo>→</mo></mover><mo>+</mo><mover><mi>a</mi><mo>→</mo></mover>',
  ],
  [
    String.raw`\big(a\big)\frac{b}{c}\operatorname{mod}\operatorname{Var}X_{\mathrm{SO}}`,
    '<mo fence="true" minsize="1.2em">(</mo><mi>a</mi><mo fence="true" minsize="1.2em">)</mo><mfrac><mi>b</mi><mi>c</mi></mfrac><mo>mod</mo><mi>Var</mi><mo>\u2061</mo><msub><mi>X</mi><mi>SO</mi></msub>',
  ],
  [
    String.raw`{}_6^{14}\mathrm{C}\left[\begin{array}{c|c}a&\cancel{b}\end{array}\right]`,
    '<mmultiscripts><mi mathvariant="normal">C</mi><mprescripts></mprescripts><mn>6</mn><mn>14</mn></mmultiscripts><mfenced open="[" close="]"><mtable columnalign="center center" columnlines="solid"><mtr><mtd><mi>a</mi></mtd><mtd><menclose notation="updiagonalstrike"><mi>b</mi></menclose></mtd></mtr></mtable></mfenced>',
  ],
  [String.raw`\text{50\% ∖href\{x\} ˆ}\$ˆ∖`, "<mtext>50% \\href{x} ^</mtext><mi>$</mi><mo>^</mo><mo>\\</mo>"],
])("%s", (tex, mathml) => {
  const { firstElementChild: math } = htmlToFragment(`<math>${mathml}</math>`);
  expect(math && mathToTex(math)).toBe(tex);
});
