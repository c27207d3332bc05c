#!/bin/sh
# Draws the icons of the formats from document.svg. Run it after a change of the drawing; needs rsvg-convert and convert.
set -e
cd "$(dirname "$0")"

draw() { # number, label, colour
  sed "s/LABEL/$2/; s/COLOR/$3/" document.svg | rsvg-convert | convert - -quality 88 -strip "../resources/$1.jpg"
}

word='#2b579a' excel='#217346' powerpoint='#c8452a' access='#9b3039' binder='#6b5b95' publisher='#0f7c7c' outlook='#1f6fb5'
draw 2014 DOC "$word"
draw 2015 DOT "$word"
draw 2016 WIZ "$word"
draw 2017 XLS "$excel"
draw 2018 XLT "$excel"
draw 2019 XLA "$excel"
draw 2020 PPT "$powerpoint"
draw 2021 PPS "$powerpoint"
draw 2022 POT "$powerpoint"
draw 2023 PWZ "$powerpoint"
draw 2024 PPA "$powerpoint"
draw 2025 MDZ "$access"
draw 2026 ADP "$access"
draw 2027 OBT "$binder"
draw 2028 OBZ "$binder"
draw 2029 OBD "$binder"
draw 2030 PUB "$publisher"
draw 2031 MSG "$outlook"
draw 2032 OFT "$outlook"
