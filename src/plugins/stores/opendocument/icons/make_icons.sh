#!/bin/sh
# Draws the icons of documents that bring no thumbnail. Run it after a change; needs rsvg-convert and convert.
set -e
cd "$(dirname "$0")"
drawing=../../../filters/office/icons/document.svg

draw() { # number, label, colour
  sed "s/LABEL/$2/; s/COLOR/$3/" $drawing | rsvg-convert --width 256 | convert - -quality 85 -strip "../resources/$1.jpg"
}

draw 2001 TEXT '#2b6cb0'
draw 2002 SHEET '#2f855a'
draw 2003 SLIDES '#c05621'
draw 2004 DRAW '#b7791f'
draw 2005 MATH '#6b46c1'
draw 2006 DATA '#702459'
draw 2007 DOC '#4a5568'
